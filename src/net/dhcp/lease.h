// What a server has offered or granted to the client.
#pragma once

#include <cstdint>
#include <optional>

#include "net/dhcp/message.h"

namespace net::dhcp {

// A lease, or an offer of one.
struct Lease {
  KroNetInAddr address = 0;
  KroNetInAddr server_id = 0;
  NetworkSettings settings = {};
  LeaseTimes times = {};
};

constexpr bool is_infinity(uint32_t seconds) { return seconds == UINT32_MAX; }

// Returns the times at which the client renews and rebinds. The server's own times are used if they
// lie in the right order before the end of the lease. Otherwise the client renews after half of the
// lease, and rebinds after three quarters of what is left then. Returns nothing for a lease that is
// too short for that.
std::optional<LeaseTimes> set_leasetimes(const LeaseTimes& told);

// Takes over what a server's ACK says about the network. What it doesn't mention stays as it is. If
// there is no netmask yet, the class of the address decides.
void TakeSettings(Lease& lease, const NetworkSettings& acknowledged);

}  // namespace net::dhcp
