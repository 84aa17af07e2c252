#include "net/dhcp/client_sender.h"

#include "net/libnet/guard.h"
#include "platform/net/packet_socket.h"
#include "platform/random.h"

namespace net::dhcp {

void ClientSender::DrawXid() {
  const uint32_t last = xid_;
  // Nobody must be able to guess the id, or others could answer in the server's place.
  while (xid_ == last || xid_ == 0) xid_ = platform::RandomNumber();
}

void ClientSender::SendDiscover(KroNetInAddr preferred) const {
  MessageWriter message = Begin(MessageType::kDiscover, ipadr_any);
  if (preferred != 0) message.AddAddresses(Option::kRequestedAddress, {preferred});
  dhcp_snd_msg(message, ipadr_broad);
}

void ClientSender::SendRequest(const Lease& offer) const {
  MessageWriter message = BeginAnswer(MessageType::kRequest, offer);
  AskAllServers(message);
}

void ClientSender::SendDecline(const Lease& offer) const {
  MessageWriter message = BeginAnswer(MessageType::kDecline, offer);
  dhcp_snd_msg(message, ipadr_broad);
}

void ClientSender::SendRenewal(const Lease& lease, KroNetInAddr server) const {
  MessageWriter message = Begin(MessageType::kRequest, lease.address);
  dhcp_snd_msg(message, server);
}

void ClientSender::SendConfirmation(const Lease& lease) const {
  MessageWriter message = Begin(MessageType::kRequest, ipadr_any);
  message.AddAddresses(Option::kRequestedAddress, {lease.address});
  AskAllServers(message);
}

void ClientSender::SendRelease(const Lease& lease) const {
  MessageWriter message = Begin(MessageType::kRelease, lease.address);
  message.AddAddresses(Option::kServerId, {lease.server_id});
  dhcp_snd_msg(message, lease.server_id);
}

void ClientSender::arp_snd_request(KroNetInAddr sender, KroNetInAddr target) const {
  AskPlatform([&] {
    return platform::SendArpRequest(sockets_.arp.get(), interface_.kernel_index, sender, target);
  });
}

MessageWriter ClientSender::Begin(MessageType type, KroNetInAddr own_address) const {
  return MessageWriter({.operation = Operation::kRequest,
                        .xid = xid_,
                        .client_address = own_address,
                        .hardware_address = interface_.hardware_address},
                       type);
}

MessageWriter ClientSender::BeginAnswer(MessageType type, const Lease& offer) const {
  MessageWriter message = Begin(type, ipadr_any);
  message.AddAddresses(Option::kRequestedAddress, {offer.address});
  message.AddAddresses(Option::kServerId, {offer.server_id});
  return message;
}

void ClientSender::AskAllServers(MessageWriter& request) const {
  request.AddWantedOptions(
      {Option::kNetmask, Option::kRouter, Option::kDomainName, Option::kDnsServers});
  dhcp_snd_msg(request, ipadr_broad);
}

void ClientSender::dhcp_snd_msg(MessageWriter& message, KroNetInAddr to) const {
  message.AddClientId(interface_.hardware_address);
  message.AddText(Option::kHostName, host_name_);
  message.AddText(Option::kVendorClass, vendor_class_);
  AskPlatform([&] {
    return platform::SendDhcp(sockets_.dhcp.get(), interface_.kernel_index, to, message.Finish());
  });
}

}  // namespace net::dhcp
