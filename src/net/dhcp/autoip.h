// Finds an address in 169.254.0.0/16 that nobody on the link has: it asks three times, a second
// apart, and takes the address after a second more. Unlike RFC 3927 it asks in the name of the
// candidate itself, and neither announces nor defends what it has taken.
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>
#include <utility>

#include "net/dhcp/client_sender.h"
#include "net/dhcp/dhcp_client.h"
#include "net/dhcp/timer.h"

namespace net::dhcp {

class AutoIp {
 public:
  static constexpr KroNetInAddr kNetmask = Ipv4(255, 255, 0, 0);

  // `on_found` puts the address on the interface.
  AutoIp(const ClientSender& sender, TimerList& timers, std::function<void()> on_found)
      : sender_(sender), on_found_(std::move(on_found)), timer_(timers) {}

  // No effect unless it is off.
  void start_autoip();
  // Ends the search. It can be started again once it is off.
  void Stop(KroNetDhcpAutoipState state);
  // Another host on the link has this address.
  void OnAddressSeen(KroNetInAddr address);

  KroNetDhcpAutoipState state() const { return state_; }
  // 0 before the first start.
  KroNetInAddr address() const { return address_; }

 private:
  void generate_autoip_param(uint32_t seed);
  void autoip_send_request();
  void autoip_retry();

  const ClientSender& sender_;
  const std::function<void()> on_found_;
  KroNetDhcpAutoipState state_ = KRO_NET_DHCP_AUTOIP_OFF;
  KroNetInAddr address_ = 0;
  int probes_left_ = 0;
  std::chrono::seconds conflict_pause_ = {};  // none after the first conflict of a search
  Timer timer_;
};

}  // namespace net::dhcp
