// Sends the DHCP client's messages on one interface. If a message can't be sent, this isn't
// reported: the message is treated as lost.
#pragma once

#include <cstdint>
#include <string_view>

#include "net/dhcp/interface_info.h"
#include "net/dhcp/lease.h"
#include "net/dhcp/message.h"
#include "net/libnet/socket.h"

namespace net::dhcp {

// The sockets that the client uses for all its interfaces (platform/net/packet_socket.h).
struct ClientSockets {
  Socket dhcp;
  Socket arp;
};

class ClientSender {
 public:
  // The sockets and the two texts must outlive this object.
  ClientSender(const ClientSockets& sockets, const InterfaceInfo& interface,
               std::string_view host_name, std::string_view vendor_class)
      : sockets_(sockets),
        interface_(interface),
        host_name_(host_name),
        vendor_class_(vendor_class) {}

  const InterfaceInfo& interface() const { return interface_; }

  // Chooses a new random transaction id for all later messages. The server's answers contain it
  // too, and are recognised by it.
  void DrawXid();
  uint32_t xid() const { return xid_; }

  // Asks all servers for an offer. `preferred` is the address that the client would like to have,
  // or 0.
  void SendDiscover(KroNetInAddr preferred) const;
  // Accepts an offer.
  void SendRequest(const Lease& offer) const;
  // Tells the server that the offered address is in use already.
  void SendDecline(const Lease& offer) const;
  // Asks a server to extend the lease, or all servers if `server` is ipadr_broad.
  void SendRenewal(const Lease& lease, KroNetInAddr server) const;
  // Asks all servers whether the lease is valid in their network.
  void SendConfirmation(const Lease& lease) const;
  // Gives the lease back.
  void SendRelease(const Lease& lease) const;

  // Asks who has the address `target`. `sender` is the asker's own address, or 0.
  void arp_snd_request(KroNetInAddr sender, KroNetInAddr target) const;

 private:
  MessageWriter Begin(MessageType type, KroNetInAddr own_address) const;
  MessageWriter BeginAnswer(MessageType type, const Lease& offer) const;
  // Adds the list of settings that the client wants to know, and sends the request to all servers.
  void AskAllServers(MessageWriter& request) const;
  void dhcp_snd_msg(MessageWriter& message, KroNetInAddr to) const;

  const ClientSockets& sockets_;
  const InterfaceInfo interface_;
  const std::string_view host_name_;
  const std::string_view vendor_class_;
  uint32_t xid_ = 0;
};

}  // namespace net::dhcp
