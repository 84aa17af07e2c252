// What a server has offered or granted to the client.
#pragma once

#include <cstdint>
#include <optional>

#include "net/dhcp/message.h"

namespace net::dhcp {

struct Lease {
  KroNetInAddr address = 0;
  KroNetInAddr server_id = 0;
  NetworkSettings settings = {};
  LeaseTimes times = {};
};

constexpr bool is_infinity(uint32_t seconds) { return seconds == UINT32_MAX; }

// The times that the client goes by: the server's, where they are in order, else parts of the whole
// lease. Nothing for a lease that is too short to have such parts.
std::optional<LeaseTimes> set_leasetimes(const LeaseTimes& told);

// Takes over what an ACK says of the network; what it leaves open stays. If there is no netmask
// yet, it is that of the address's class.
void TakeSettings(Lease& lease, const NetworkSettings& acknowledged);

}  // namespace net::dhcp
