#include "net/dhcp/server.h"

#include <chrono>

#include "net/config/route_config.h"

namespace net::dhcp {
namespace {

constexpr char kServerName[] = "KroNetDhcpd";
constexpr uint16_t kServerPort = 67;
constexpr uint16_t kClientPort = 68;
constexpr uint32_t kOfferSeconds = 10;
constexpr uint32_t kLeaseSeconds = 60;

}  // namespace

Server::Server(const KroNetDhcpdParam& parameters, KroNetDhcpdCallback callback, void* argument)
    : parameters_(parameters),
      callback_(callback),
      argument_(argument),
      dispatcher_(*kroNetSyncGet(1), [this](int32_t) { Receive(); }) {}

Server::~Server() {
  dispatcher_.Stop();
  for (std::optional<Client>& client : clients_) {
    if (client) destroy_client(*client);
  }
}

bool Server::dhcpd_initialize(int32_t interface) {
  return dhcp_get_ifinfo(interface, interface_) == 0 && OpenSocket() &&
         dispatcher_.Start(kServerName, {socket_.get()}) == 0;
}

bool Server::OpenSocket() {
  using namespace platform;
  socket_ = Socket(kroNetSocket(kServerName, KRO_NET_AF_INET, kDatagram, 0));
  const int32_t id = socket_.get();
  const KroNetSockaddrIn port = {.port = kroNetHtons(kServerPort)};
  // The host may have DHCP servers for interfaces of its own, which use the same port.
  return socket_ && SetOption(id, kSocketLevel, kReuseAddress, 1) == 0 &&
         SetOption(id, kSocketLevel, kBroadcast, 1) == 0 &&
         SetOption(id, kInternetLevel, kReportInterface, 1) == 0 &&
         SetOption(id, kInternetLevel, kOutgoingInterface, interface_.kernel_index) == 0 &&
         kroNetBind(id, &port, sizeof port) == 0;
}

void Server::Receive() {
  const iovec part = {buffer_.data(), buffer_.size()};
  KroNetMsghdr datagram = {};
  datagram.parts = &part;
  datagram.partCount = 1;
  const int32_t size = kroNetRecvmsg(socket_.get(), &datagram, platform::kDoNotWait);
  if (size < 0 || datagram.interfaceIndex != interface_.kernel_index) return;
  if (const auto message = ReadMessage(std::span(buffer_).first(size))) dhcpd_rcv(*message);
}

void Server::dhcpd_rcv(const Message& message) {
  const KroNetEtherAddr& sender = message.header.hardware_address;
  if (sender == interface_.hardware_address || message.client_id == interface_.hardware_address) {
    return;
  }
  Client* client = find_dcp(sender);
  // Only these two messages can lead to an answer, so a client that sends another one doesn't get
  // one of the few places.
  const bool asks = message.type == MessageType::kDiscover || message.type == MessageType::kRequest;
  if (client == nullptr && asks) client = create_client(sender);
  if (client == nullptr) return;

  switch (message.type) {
    case MessageType::kDiscover:
      return dhcpd_offer(*client, message);
    case MessageType::kRequest:
      return OnRequest(*client, message);
    case MessageType::kDecline:
    case MessageType::kNak:
    case MessageType::kRelease:
      if (client->state == Client::kBound && message.server_id == parameters_.address &&
          message.header.client_address == client->address) {
        destroy_client(*client);
      }
      return;
    default:
      return;
  }
}

void Server::OnRequest(Client& client, const Message& request) {
  const std::optional<KroNetInAddr>& requested = request.requested_address;
  const KroNetInAddr own = parameters_.address;
  switch (client.state) {
    case Client::kNew: {
      // A client that comes back with an address of this subnet, or through a relay, may have it
      // from another server. This server therefore doesn't refuse it.
      const bool comes_back = !request.server_id && request.header.client_address == 0;
      const bool in_subnet = requested && ((*requested ^ own) & parameters_.netmask) == 0;
      if (comes_back && (request.header.relay_address != 0 || in_subnet)) return;
      return dhcpd_request_nack(request);
    }
    case Client::kOffered:
      if (requested != client.address || request.server_id != own) return;
      return dhcpd_request_ack(client, request);
    case Client::kBound:
      if (requested.value_or(client.address) != client.address) return;
      if (request.server_id.value_or(own) != own) return;
      return dhcpd_request_ack(client, request);
  }
}

Server::Client* Server::find_dcp(const KroNetEtherAddr& hardware_address) {
  for (std::optional<Client>& client : clients_) {
    if (client && client->hardware_address == hardware_address) return &*client;
  }
  return nullptr;
}

Server::Client* Server::create_client(const KroNetEtherAddr& hardware_address) {
  const int32_t wanted = parameters_.clientLimit;
  const uint32_t limit = wanted >= 1 && wanted <= kMostClients ? wanted : kMostClients;
  for (uint32_t i = 0; i < limit; ++i) {
    if (clients_[i]) continue;
    const KroNetInAddr address = kroNetHtonl(kroNetNtohl(parameters_.address) + 1 + i);
    Client& client = clients_[i].emplace(address, hardware_address, dispatcher_.timers());
    ForgetAfter(client, kOfferSeconds);
    return &client;
  }
  return nullptr;
}

void Server::destroy_client(Client& client) {
  kroNetConfigDelArp(&client.hardware_address, &client.address);
  clients_[kroNetNtohl(client.address) - kroNetNtohl(parameters_.address) - 1].reset();
}

void Server::ForgetAfter(Client& client, uint32_t seconds) {
  client.timer.dhcp_timeout(std::chrono::seconds(seconds),
                            [this, &client] { destroy_client(client); });
}

void Server::dhcpd_offer(Client& client, const Message& discover) {
  if (client.state == Client::kNew) client.state = Client::kOffered;
  ForgetAfter(client, kOfferSeconds);
  // The offer is sent to the address that it offers. The client can't answer ARP for that yet, so
  // its hardware address is entered here.
  kroNetConfigAddArp(&client.hardware_address, &client.address);
  dhcp_snd_msg(MessageType::kOffer, client.address, discover);
}

void Server::dhcpd_request_ack(Client& client, const Message& request) {
  client.state = Client::kBound;
  ForgetAfter(client, kLeaseSeconds);
  dhcp_snd_msg(MessageType::kAck, client.address, request);
}

void Server::dhcpd_request_nack(const Message& request) {
  dhcp_snd_msg(MessageType::kNak, ipadr_any, request);
}

void Server::dhcp_snd_msg(MessageType type, KroNetInAddr your_address, const Message& request) {
  const bool broadcast = request.header.broadcast || type == MessageType::kNak;
  MessageWriter reply({.operation = Operation::kReply,
                       .xid = request.header.xid,
                       .broadcast = broadcast,
                       .your_address = your_address,
                       .server_address = parameters_.address,
                       .hardware_address = request.header.hardware_address},
                      type);
  reply.AddAddresses(Option::kServerId, {parameters_.address});
  if (type != MessageType::kNak) AddLease(reply, type, request);

  const std::span<const uint8_t> bytes = reply.Finish();
  const KroNetSockaddrIn to = {.port = kroNetHtons(kClientPort),
                               .address = broadcast ? ipadr_broad : your_address};
  const int32_t result =
      kroNetSendto(socket_.get(), bytes.data(), static_cast<uint32_t>(bytes.size()),
                   platform::kDoNotWait, &to, sizeof to);
  if (result < 0 && callback_ != nullptr) {
    callback_(argument_, KRO_NET_DHCPD_EVENT_SEND_FAILED, result);
  }
}

void Server::AddLease(MessageWriter& reply, MessageType type, const Message& request) const {
  reply.AddSeconds(Option::kLeaseTime, kLeaseSeconds);
  if (type == MessageType::kOffer) {
    reply.AddSeconds(Option::kRenewalTime, kLeaseSeconds / 2);
    reply.AddSeconds(Option::kRebindingTime, kLeaseSeconds * 3 / 4 + kLeaseSeconds / 8);
  }
  if (request.Wants(Option::kNetmask)) reply.AddAddresses(Option::kNetmask, {parameters_.netmask});
  if (request.Wants(Option::kRouter)) reply.AddAddresses(Option::kRouter, {parameters_.router});
  const auto [first, second] = parameters_.dnsServers;
  if (!request.Wants(Option::kDnsServers) || first == 0) return;
  if (second == 0) {
    reply.AddAddresses(Option::kDnsServers, {first});
  } else {
    reply.AddAddresses(Option::kDnsServers, {first, second});
  }
}

}  // namespace net::dhcp
