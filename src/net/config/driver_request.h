// Sends requests to the drivers. Only the files of this folder use it.
#pragma once

#include <cstdint>
#include <span>

namespace net::config {

// Sends the request `code` to the driver of an interface. `buffer` is the request's record, into
// which the driver writes its answer. Returns the driver's result as a code of
// net/libnet/net_error.h, or net::config::kBadDeviceRequest if `interface` isn't a name index or
// the socket layer isn't started.
int32_t _kro_net_control(int32_t interface, uint32_t code, std::span<uint8_t> buffer = {});

}  // namespace net::config
