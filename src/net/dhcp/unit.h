// The client on one interface: the state machine of RFC 2131, and auto-IP beside it.
//
//   INIT -> SELECTING -offer-> REQUESTING -ACK, ARP check-> BOUND -T1-> RENEWING -T2-> REBINDING
//
// An ACK leads from the last two back to BOUND. All that goes wrong leads to dhcp_init. Every call
// needs the client's lock.
#pragma once

#include <chrono>
#include <cstdint>

#include "net/dhcp/autoip.h"
#include "net/dhcp/client_sender.h"
#include "net/dhcp/dhcp_client.h"
#include "net/dhcp/interface_setup.h"
#include "net/dhcp/lease.h"
#include "net/dhcp/message.h"
#include "net/dhcp/timer.h"

namespace net::dhcp {

// The callback of whoever has started a unit.
class Listener {
 public:
  Listener(KroNetDhcpCallback callback, void* argument)
      : callback_(callback), argument_(argument) {}

  void Tell(KroNetDhcpEvent event, int32_t code = 0) const;
  // Whether the calling thread is inside a callback, and so holds the client's lock.
  static bool InCallback();

 private:
  KroNetDhcpCallback callback_;
  void* argument_;
};

class Unit {
 public:
  // The names in `parameters` are no longer than allowed.
  Unit(const InterfaceInfo& interface, const KroNetDhcpParam& parameters, Listener listener,
       const ClientSockets& sockets, TimerList& timers);

  // Forgets offer and lease, and looks for a server.
  void dhcp_init();
  // The last call.
  void dhclient_stop();

  // What has come in on its interface.
  void dhcp_recv(const Message& message);
  void arp_recv(const ArpSender& sender);

  int32_t kernel_index() const { return sender_.interface().kernel_index; }
  KroNetDhcpInfo info() const;
  KroNetDhcpAutoipInfo autoip_info() const;

 private:
  bool HasFlag(KroNetDhcpFlag flag) const { return (parameters_.flags & flag) != 0; }
  bool HasLease() const { return state_ >= KRO_NET_DHCP_STATE_BOUND; }
  bool IsNakOfOurServer(const Message& message) const;

  void dhcp_clear();
  void dhcp_discover();
  void TakeOffer(const Message& offer);
  void dhcp_retransmit(int sent);
  void CheckAddress(const Message& ack);
  void dhcp_arp_timeout();
  void enable_dhcp();
  void enable_autoip();
  void StartOver();

  void set_lease_timeouts();
  void t1_expire(bool first);
  void t2_expire(bool first);
  void Extend(const Message& ack);

  KroNetDhcpParam parameters_;
  const Listener listener_;
  ClientSender sender_;
  InterfaceSetup setup_;
  AutoIp autoip_;

  KroNetDhcpState state_ = KRO_NET_DHCP_STATE_INIT;
  int quick_discovers_left_;
  std::chrono::seconds restart_pause_ = {};
  Lease offer_;  // its server is the one whose NAK counts, also after the binding
  Lease lease_;
  Timer state_timer_;  // the next DISCOVER, the next REQUEST, or the end of the lease
  Timer arp_timer_;
  Timer t1_timer_;
  Timer t2_timer_;
};

}  // namespace net::dhcp
