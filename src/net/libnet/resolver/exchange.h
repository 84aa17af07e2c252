// Carries a query to one name server and brings back what that sends. No call waits. Results:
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
  // `name`, which its sockets get, outlives it.
  explicit Exchange(const char* name) : name_(name) {}

  // Takes the place of the query before. If both go to the same server by UDP, a late reply to that
  // one still arrives.
  int32_t Send(KroNetInAddr server, Transport transport, const Query& query);

  // 0 with the next message, which stays until the next call; kWouldBlock if no whole one has come.
  // Over TCP this also sends the query, once the connection stands.
  int32_t Receive(std::span<const uint8_t>* message);

  // Receive is worth calling when the socket is writable while connecting, and readable after that.
  int32_t socket() const { return socket_.get(); }
  bool connecting() const { return unsent_ != 0; }

 private:
  // Over TCP each message comes behind its size.
  static constexpr size_t kPrefix = 2;

  int32_t Connect(KroNetInAddr server, bool stream);
  int32_t SendOnStream();
  int32_t ReceiveFromStream(std::span<const uint8_t>* message);
  int32_t FillTo(size_t size);

  const char* const name_;
  Socket socket_;
  KroNetInAddr server_ = 0;
  bool stream_ = false;
  size_t unsent_ = 0;    // of a stream: the buffer holds the query,
  size_t received_ = 0;  // or the beginning of a message
  std::array<uint8_t, kPrefix + kLargestMessage> buffer_;
};

}  // namespace net::dns
