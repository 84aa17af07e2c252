#include "net/dhcp/lease.h"

#include "platform/net/network_interface.h"

namespace net::dhcp {

std::optional<LeaseTimes> set_leasetimes(const LeaseTimes& told) {
  LeaseTimes times = told;
  const auto usable = [&told](uint32_t time, uint32_t after) {
    return is_infinity(time) || (after < time && time < told.end);
  };
  if (!usable(times.t1, 0)) times.t1 = times.end / 2;
  if (!usable(times.t2, times.t1)) times.t2 = times.end / 4 * 3 + times.t1 / 4;
  if (times.end == 0 || times.t1 == 0 || times.t2 == 0) return {};
  return times;
}

void TakeSettings(Lease& lease, const NetworkSettings& acknowledged) {
  NetworkSettings& settings = lease.settings;
  if (acknowledged.netmask != 0) settings.netmask = acknowledged.netmask;
  if (settings.netmask == 0) settings.netmask = platform::NetmaskOfClass(lease.address);
  if (acknowledged.router != 0) settings.router = acknowledged.router;
  // The two servers are replaced together. Otherwise the second one could be left from an earlier
  // answer.
  if (acknowledged.dns_servers[0] != 0) settings.dns_servers = acknowledged.dns_servers;
}

}  // namespace net::dhcp
