// A running DHCP server: its socket, its thread and the clients that it knows. Once it is started,
// only its own thread touches them.
//
// A client is identified by the hardware address in the header of its messages. It is remembered
// for ten seconds after its first message and after each offer, and for the duration of its lease
// after an ACK.
#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "net/dhcp/dhcp_server.h"
#include "net/dhcp/dispatcher.h"
#include "net/dhcp/interface_info.h"
#include "net/dhcp/message.h"
#include "net/dhcp/timer.h"
#include "net/libnet/socket.h"

namespace net::dhcp {

class Server {
 public:
  Server(const KroNetDhcpdParam& parameters, KroNetDhcpdCallback callback, void* argument);
  // Ends the thread and forgets all clients.
  ~Server();

  // Starts the server on an interface. Called once. Returns false if it can't run there.
  bool dhcpd_initialize(int32_t interface);

  int32_t interface() const { return interface_.name_index; }

 private:
  static constexpr int32_t kMostClients = 16;

  struct Client {
    enum State { kNew, kOffered, kBound };

    Client(KroNetInAddr own, const KroNetEtherAddr& hardware, TimerList& timers)
        : address(own), hardware_address(hardware), timer(timers) {}

    const KroNetInAddr address;
    const KroNetEtherAddr hardware_address;
    State state = kNew;
    Timer timer;
  };

  bool OpenSocket();
  void Receive();
  // Handles one message of a client.
  void dhcpd_rcv(const Message& message);
  void OnRequest(Client& client, const Message& request);

  // Returns the client with that hardware address, or null if it isn't known yet.
  Client* find_dcp(const KroNetEtherAddr& hardware_address);
  // Adds a client, which gets the lowest free address. Returns null if none is free.
  Client* create_client(const KroNetEtherAddr& hardware_address);
  // Forgets a client, so that its address is free again.
  void destroy_client(Client& client);
  void ForgetAfter(Client& client, uint32_t seconds);

  void dhcpd_offer(Client& client, const Message& discover);
  void dhcpd_request_ack(Client& client, const Message& request);
  void dhcpd_request_nack(const Message& request);
  void dhcp_snd_msg(MessageType type, KroNetInAddr your_address, const Message& request);
  void AddLease(MessageWriter& reply, MessageType type, const Message& request) const;

  const KroNetDhcpdParam parameters_;
  const KroNetDhcpdCallback callback_;
  void* const argument_;
  InterfaceInfo interface_;
  Socket socket_;
  Dispatcher dispatcher_;
  // The clients, by their addresses: the first one has the address that follows the server's.
  std::array<std::optional<Client>, kMostClients> clients_;
  ReceiveBuffer buffer_;
};

}  // namespace net::dhcp
