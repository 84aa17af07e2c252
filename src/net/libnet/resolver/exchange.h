// Sends a query to one name server and receives what the server sends back. No call waits. Results:
// net/libnet/net_error.h.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "net/libnet/address.h"
#include "net/libnet/resolver/dns_message.h"
#include "net/libnet/socket.h"

namespace net::dns {

class Exchange {
 public:
  // `name` becomes the name of the sockets, and must outlive this object.
  explicit Exchange(const char* name) : name_(name) {}

  // Sends a query, which replaces the one before. If both go to the same server by UDP, a late
  // reply to the earlier one still arrives.
  int32_t Send(KroNetInAddr server, Transport transport, const Query& query);

  // Stores the next message in `message` and returns 0. The message stays valid until the next
  // call. Returns kWouldBlock if no whole message has arrived. Over TCP this call also sends the
  // query, as soon as the connection is made.
  int32_t Receive(std::span<const uint8_t>* message);

  // The socket to wait for before the next Receive. While connecting() is true, wait until it is
  // writable, and otherwise until it is readable.
  int32_t socket() const { return socket_.get(); }
  bool connecting() const { return unsent_ != 0; }

 private:
  // Over TCP each message is preceded by its size, in two bytes.
  static constexpr size_t kPrefix = 2;

  int32_t Connect(KroNetInAddr server, bool stream);
  int32_t SendOnStream();
  int32_t ReceiveFromStream(std::span<const uint8_t>* message);
  int32_t FillTo(size_t size);

  const char* const name_;
  Socket socket_;
  KroNetInAddr server_ = 0;
  bool stream_ = false;
  size_t unsent_ = 0;    // over TCP: how much of the buffer is a query that isn't sent yet
  size_t received_ = 0;  // over TCP: how much of the buffer is the beginning of a message
  std::array<uint8_t, kPrefix + kLargestMessage> buffer_;
};

}  // namespace net::dns
