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
// are in the right order and before the end of the lease. Otherwise the client renews after half of
// the lease, and rebinds after three quarters of the remaining time. Returns nothing for a lease
// that is too short for that.
std::optional<LeaseTimes> set_leasetimes(const LeaseTimes& told);

// Copies the network settings from a server's ACK into the lease. Those that the ACK doesn't
// contain are kept. If there is no netmask yet, that of the address's class is used.
void TakeSettings(Lease& lease, const NetworkSettings& acknowledged);

}  // namespace net::dhcp
