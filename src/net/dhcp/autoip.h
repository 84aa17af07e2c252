// Finds an address in 169.254.0.0/16 that nobody on the link uses, for a console that no DHCP
// server answers. It chooses an address, asks three times by ARP who has it, a second apart, and
// takes it if nobody has answered a second later.
//
// RFC 3927 is followed only in part: the questions already have the wanted address as their sender,
// and the address is neither announced nor defended afterwards.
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

  // `on_found` is called when the address is found, and sets it on the interface.
  AutoIp(const ClientSender& sender, TimerList& timers, std::function<void()> on_found)
      : sender_(sender), on_found_(std::move(on_found)), timer_(timers) {}

  // Begins the search, if the state is KRO_NET_DHCP_AUTOIP_OFF.
  void start_autoip();
  // Ends the search, and changes to `state`. The search can be started again only from
  // KRO_NET_DHCP_AUTOIP_OFF.
  void Stop(KroNetDhcpAutoipState state);
  // Called when another host on the link has said that it has this address.
  void OnAddressSeen(KroNetInAddr address);

  KroNetDhcpAutoipState state() const { return state_; }
  // The address that was tried last, or taken; 0 before the first search.
  KroNetInAddr address() const { return address_; }

 private:
  // Chooses the next address to try.
  void generate_autoip_param(uint32_t seed);
  // Asks once who has the address.
  void autoip_send_request();
  // Called a second after each question: asks again, or takes the address after the third one.
  void autoip_retry();

  const ClientSender& sender_;
  const std::function<void()> on_found_;
  KroNetDhcpAutoipState state_ = KRO_NET_DHCP_AUTOIP_OFF;
  KroNetInAddr address_ = 0;
  int probes_left_ = 0;
  std::chrono::seconds conflict_pause_ = {};  // 0 until an address turns out to be taken, then 1
  Timer timer_;
};

}  // namespace net::dhcp
