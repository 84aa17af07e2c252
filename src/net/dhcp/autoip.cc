#include "net/dhcp/autoip.h"

#include <chrono>
#include <utility>

#include "net/dhcp/random_number.h"

namespace net::dhcp {

using namespace std::chrono_literals;

void AutoIp::start_autoip() {
  if (state_ != KRO_NET_DHCP_AUTOIP_OFF) return;
  state_ = KRO_NET_DHCP_AUTOIP_PROBING;
  conflict_pause_ = 0s;
  // The first address to try depends on the hardware address, so that a console gets the same one
  // every time.
  const auto& bytes = sender_.interface().hardware_address.bytes;
  generate_autoip_param(bytes[0] + bytes[2] + bytes[4] + 257 * (bytes[1] + bytes[3] + bytes[5]));
  autoip_send_request();
}

void AutoIp::Stop(KroNetDhcpAutoipState state) {
  timer_.dhcp_timecan();
  state_ = state;
}

void AutoIp::OnAddressSeen(KroNetInAddr address) {
  if (state_ != KRO_NET_DHCP_AUTOIP_PROBING || address != address_) return;
  generate_autoip_param(RandomNumber() + kroNetNtohl(address_ & ~kNetmask));
  // The pause is for a host that claims every address: without it, the search would continue as
  // fast as the link allows.
  timer_.dhcp_timeout(std::exchange(conflict_pause_, 1s), [this] { autoip_send_request(); });
}

void AutoIp::generate_autoip_param(uint32_t seed) {
  auto host = static_cast<uint16_t>(seed);
  while (host == 0 || host == UINT16_MAX) host = static_cast<uint16_t>(host + RandomNumber());
  address_ = Ipv4(169, 254, 0, 0) | kroNetHtonl(host);
  probes_left_ = 3;
}

void AutoIp::autoip_send_request() {
  --probes_left_;
  sender_.arp_snd_request(address_, address_);
  timer_.dhcp_timeout(1s, [this] { autoip_retry(); });
}

void AutoIp::autoip_retry() {
  if (probes_left_ > 0) return autoip_send_request();
  state_ = KRO_NET_DHCP_AUTOIP_CONFIGURED;
  on_found_();
}

}  // namespace net::dhcp
