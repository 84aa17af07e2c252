// Hands requests to the drivers. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <span>

namespace net::config {

// Gives the driver of an interface the request `code` with its record, into which the driver writes
// its answer. Returns the driver's result as a code of net/libnet/net_error.h, or
// net::config::kBadDeviceRequest if `interface` is no name index or the socket layer isn't started.
int32_t _kro_net_control(int32_t interface, uint32_t code, std::span<uint8_t> buffer = {});

}  // namespace net::config
