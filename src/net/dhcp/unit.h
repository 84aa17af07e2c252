// The client on one interface: the state machine of RFC 2131, and auto-IP beside it.
//
//   INIT -> SELECTING -offer-> REQUESTING -ACK, ARP check-> BOUND -T1-> RENEWING -T2-> REBINDING
//
// An ACK leads from RENEWING and REBINDING back to BOUND. Whatever goes wrong leads to dhcp_init.
// The caller holds the client's lock during every call.
//
// Many functions here have the system's names, which can be misleading. The comments say what the
// functions do.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>

#include "net/dhcp/autoip.h"
#include "net/dhcp/client_sender.h"
#include "net/dhcp/dhcp_client.h"
#include "net/dhcp/interface_setup.h"
#include "net/dhcp/lease.h"
#include "net/dhcp/message.h"
#include "net/dhcp/timer.h"

namespace net::dhcp {

// The callback that was given to kroNetDhcpStart.
class Listener {
 public:
  Listener(KroNetDhcpCallback callback, void* argument)
      : callback_(callback), argument_(argument) {}

  void Tell(KroNetDhcpEvent event, int32_t code = 0) const;
  // Returns true if the calling thread is inside a callback, and so holds the client's lock
  // already.
  static bool InCallback();

 private:
  KroNetDhcpCallback callback_;
  void* argument_;
};

class Unit {
 public:
  // The host name and the vendor class in `parameters` must not be longer than allowed.
  Unit(const InterfaceInfo& interface, const KroNetDhcpParam& parameters, Listener listener,
       const ClientSockets& sockets, TimerList& timers);

  // Forgets the offer and the lease, and looks for a server. Called at the start, after every
  // failure, and after every DISCOVER that nobody has answered.
  void dhcp_init();
  // Asks all servers whether the lease is still valid, because the interface may be in another
  // network now. Keeps asking until one of them answers: `asked` is how many times it has asked
  // before.
  void ConfirmLease(int asked = 0);
  // Ends the unit: gives the lease back, if that is wanted, and removes what the unit has set. No
  // call may follow.
  void dhclient_stop();

  // Handles a DHCP message that the interface has received.
  void dhcp_recv(const Message& message);
  // Handles an ARP packet that the interface has received from `sender`.
  void arp_recv(const ArpSender& sender);

  int32_t kernel_index() const { return sender_.interface().kernel_index; }
  KroNetDhcpInfo info() const;
  KroNetDhcpAutoipInfo autoip_info() const;

 private:
  bool HasFlag(KroNetDhcpFlag flag) const { return (parameters_.flags & flag) != 0; }
  bool HasLease() const { return state_ >= KRO_NET_DHCP_STATE_BOUND; }
  // Returns true if a server refuses the address that the unit has asked for. If the unit has asked
  // all servers, any of them can refuse.
  bool IsRefusal(const Message& message) const;

  // Forgets the offer and the lease, and cancels all timers.
  void dhcp_clear();
  // Asks all servers for an offer, and asks again later through dhcp_init.
  void dhcp_discover();
  // Accepts an offer, if its address is usable. If the client has just sent this server four
  // REQUESTs without an answer, the offer is ignored, and other servers have four seconds to make
  // one.
  void TakeOffer(const Message& offer);
  // Sends the request for the offered address, after `sent` earlier ones: dhcp_retransmit(0) sends
  // the first one. After four without an answer it looks for a server anew.
  void dhcp_retransmit(int sent);
  // Asks by ARP whether another host has the address that the server has just granted.
  void CheckAddress(const Message& ack);
  // Called when no host has claimed the address: the lease begins.
  void dhcp_arp_timeout();
  // Configures the interface for the lease, as InterfaceSetup::SetLease describes.
  void enable_dhcp();
  // Sets the auto-IP address on the interface.
  void enable_autoip();
  // Looks for a server anew, because the offered address can't be used. From the second time in a
  // row on, it first pauses for a second. Otherwise, a server whose addresses are all refused would
  // keep both sides busy without a break.
  void StartOver();

  // Arms the timers for the renewal, the rebinding and the end of the lease.
  void set_lease_timeouts();
  // Asks the lease's server to extend it. If `first` is true, one more try follows, halfway to the
  // rebinding.
  void t1_expire(bool first);
  // Asks all servers to extend the lease. If `first` is true, one more try follows, halfway to the
  // end of the lease.
  void t2_expire(bool first);
  // Starts the lease's time again, after a server has extended the lease.
  void Extend(const Message& ack);

  KroNetDhcpParam parameters_;
  const Listener listener_;
  ClientSender sender_;
  InterfaceSetup setup_;
  AutoIp autoip_;

  KroNetDhcpState state_ = KRO_NET_DHCP_STATE_INIT;
  int quick_discovers_left_;
  std::chrono::seconds restart_pause_ = {};
  std::optional<KroNetInAddr> silent_server_;  // has made an offer, but answered no REQUEST
  Lease offer_;  // kept during the lease, because only its server can refuse a renewal
  Lease lease_;
  Timer state_timer_;  // the next DISCOVER, the next REQUEST, or the end of the lease
  Timer arp_timer_;
  Timer t1_timer_;
  Timer t2_timer_;
  Timer confirmation_timer_;  // armed while the unit waits for an answer to ConfirmLease
};

}  // namespace net::dhcp
