#include "net/libnet/resolver/exchange.h"

#include <algorithm>
#include <utility>

#include "base/byte_reader.h"

namespace net::dns {
namespace {

constexpr uint16_t kDnsPort = 53;
constexpr int32_t kConnectionLost = ResultOfError(platform::kConnectionReset);

}  // namespace

int32_t Exchange::Send(KroNetInAddr server, Transport transport, const Query& query) {
  const bool stream = transport == Transport::kTcp;
  // A socket keeps the source address that suited its first server, so another server needs a new
  // socket.
  if (!socket_ || stream || stream_ || server != server_) {
    const int32_t result = Connect(server, stream);
    if (result < 0) return result;
  }
  const std::span<const uint8_t> bytes = query.bytes();
  if (stream) {
    buffer_[0] = static_cast<uint8_t>(bytes.size() >> 8);
    buffer_[1] = static_cast<uint8_t>(bytes.size());
    std::ranges::copy(bytes, buffer_.begin() + kPrefix);
    unsent_ = kPrefix + bytes.size();
    return 0;
  }
  const int32_t sent = kroNetSend(socket(), bytes.data(), static_cast<uint32_t>(bytes.size()), 0);
  // If there is no room for the datagram, it is treated as lost.
  return sent >= 0 || sent == kWouldBlock ? 0 : sent;
}

int32_t Exchange::Receive(std::span<const uint8_t>* message) {
  if (stream_) return connecting() ? SendOnStream() : ReceiveFromStream(message);
  const int32_t size = kroNetRecv(socket(), buffer_.data(), kLargestMessage, 0);
  if (size < 0) return size;
  *message = std::span(buffer_).first(static_cast<size_t>(size));
  return 0;
}

int32_t Exchange::Connect(KroNetInAddr server, bool stream) {
  server_ = server;
  stream_ = stream;
  unsent_ = received_ = 0;
  socket_ = Socket(
      kroNetSocket(name_, KRO_NET_AF_INET, stream ? platform::kStream : platform::kDatagram, 0));
  if (!socket_) return socket_.get();
  int32_t result = SetOption(socket(), platform::kSocketLevel, platform::kNonBlockingMode, 1);
  if (result < 0) return result;
  const KroNetSockaddrIn address = {.port = kroNetHtons(kDnsPort), .address = server};
  result = kroNetConnect(socket(), &address, sizeof address);
  return result == kInProgress ? 0 : result;
}

// Sends the query if the connection is made already. Never returns 0: even after the query has been
// sent, the result is kWouldBlock, because no reply has arrived yet. If the connection can't be
// made, the send fails.
int32_t Exchange::SendOnStream() {
  const int32_t sent = kroNetSend(socket(), buffer_.data(), static_cast<uint32_t>(unsent_), 0);
  if (sent < 0) return sent;
  // A new connection has room for any query.
  return std::cmp_equal(sent, std::exchange(unsent_, 0)) ? kWouldBlock : kConnectionLost;
}

int32_t Exchange::ReceiveFromStream(std::span<const uint8_t>* message) {
  int32_t result = FillTo(kPrefix);
  if (result < 0) return result;
  const size_t size = base::ByteReader(buffer_).Big<uint16_t>();
  if (size > kLargestMessage) return kResolverNoRoom;
  result = FillTo(kPrefix + size);
  if (result < 0) return result;
  received_ = 0;
  *message = std::span(buffer_).subspan(kPrefix, size);
  return 0;
}

int32_t Exchange::FillTo(size_t size) {
  while (received_ < size) {
    const int32_t count =
        kroNetRecv(socket(), &buffer_[received_], static_cast<uint32_t>(size - received_), 0);
    if (count <= 0) return count == 0 ? kConnectionLost : count;
    received_ += static_cast<size_t>(count);
  }
  return 0;
}

}  // namespace net::dns
