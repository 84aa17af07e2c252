// The way to the drivers. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <span>

namespace net::config {

// net::config::kBadDeviceRequest, or the driver's result as one of the socket layer.
int32_t _kro_net_control(int32_t interface, uint32_t code, std::span<uint8_t> buffer = {});

}  // namespace net::config
