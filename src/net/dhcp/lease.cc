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

void CompleteSettings(Lease& offer, const NetworkSettings& acknowledged) {
  const auto fill = [](KroNetInAddr& setting, KroNetInAddr value) {
    if (setting == 0) setting = value;
  };
  NetworkSettings& settings = offer.settings;
  fill(settings.netmask, acknowledged.netmask);
  fill(settings.netmask, platform::NetmaskOfClass(offer.address));
  fill(settings.router, acknowledged.router);
  fill(settings.dns_servers[0], acknowledged.dns_servers[0]);
  fill(settings.dns_servers[1], acknowledged.dns_servers[1]);
}

}  // namespace net::dhcp
