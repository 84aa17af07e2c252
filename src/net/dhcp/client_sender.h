// What a unit of the client sends on its interface. Nothing tells of a failed send: it is as good
// as a lost packet.
#pragma once

#include <cstdint>
#include <string_view>

#include "net/dhcp/interface_info.h"
#include "net/dhcp/lease.h"
#include "net/dhcp/message.h"
#include "net/libnet/socket.h"

namespace net::dhcp {

// Of platform/net/packet_socket.h. All units share them.
struct ClientSockets {
  Socket dhcp;
  Socket arp;
};

class ClientSender {
 public:
  // The sockets and the two texts outlive it.
  ClientSender(const ClientSockets& sockets, const InterfaceInfo& interface,
               std::string_view host_name, std::string_view vendor_class)
      : sockets_(sockets),
        interface_(interface),
        host_name_(host_name),
        vendor_class_(vendor_class) {}

  const InterfaceInfo& interface() const { return interface_; }

  // The transaction id of the messages from now on, by which their answers are known.
  void get_new_xid();
  uint32_t xid() const { return xid_; }

  // `preferred` may be 0.
  void SendDiscover(KroNetInAddr preferred) const;
  void SendRequest(const Lease& offer) const;
  void SendDecline(const Lease& offer) const;
  // Asks `server`, or all with ipadr_broad, for more time.
  void SendRenewal(const Lease& lease, KroNetInAddr server) const;
  void SendRelease(const Lease& lease) const;

  void arp_snd_request(KroNetInAddr sender, KroNetInAddr target) const;

 private:
  MessageWriter Begin(MessageType type, KroNetInAddr own_address) const;
  MessageWriter BeginAnswer(MessageType type, const Lease& offer) const;
  void dhcp_snd_msg(MessageWriter& message, KroNetInAddr to) const;

  const ClientSockets& sockets_;
  const InterfaceInfo interface_;
  const std::string_view host_name_;
  const std::string_view vendor_class_;
  uint32_t xid_ = 0;
};

}  // namespace net::dhcp
