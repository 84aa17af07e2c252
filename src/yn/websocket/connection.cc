#include "yn/websocket/connection.h"

#include <algorithm>
#include <cstring>

#include "base/text.h"
#include "http/header/response_header.h"
#include "platform/random.h"

namespace KroYnWebSocket {
namespace {

constexpr size_t kDefaultStreamSize = 8192;
// A frame is masked and sent in pieces of this size, which is that of a full TLS record. A large
// message therefore needs no memory of its own.
constexpr size_t kSendPiece = 16384;
constexpr std::string_view kPingPayload = "a";
constexpr std::string_view kHeaderEnd = "\r\n\r\n";

void CopyText(std::span<char> field, const char* text) {
  base::CopyTerminated(field, text ? std::string_view(text, strnlen(text, field.size())) : "");
}

std::optional<Link::Tls> TlsOf(const KroYnWebSocketOpenParam& param) {
  if (param.scheme != KRO_YN_WEBSOCKET_SCHEME_WSS) return std::nullopt;
  return Link::Tls{param.sslCtxId, param.certVerify != 0};
}

KroYnWebSocketMessageType TypeOf(Opcode opcode) {
  if (opcode == Opcode::kClose) return KRO_YN_WEBSOCKET_MESSAGE_CLOSE;
  return opcode == Opcode::kText ? KRO_YN_WEBSOCKET_MESSAGE_TEXT : KRO_YN_WEBSOCKET_MESSAGE_BINARY;
}

}  // namespace

Connection::Connection(const KroYnWebSocketOpenParam& param)
    : allocator_(param.allocator),
      port_(static_cast<uint16_t>(param.port)),
      pool_(param.netMemId),
      tls_(TlsOf(param)),
      ping_interval_(param.pingIntervalUsec),
      stream_(param.recvBufferSize != 0 ? param.recvBufferSize : kDefaultStreamSize, &memory_) {
  CopyText(host_, param.host);
  CopyText(path_, param.path);
  CopyText(origin_, param.origin);
  CopyText(protocol_, param.protocol);
}

void Connection::SetTimeouts(const Timeouts& timeouts) {
  base::Lock hold(timeouts_lock_);
  timeouts_ = timeouts;
}

Connection::Timeouts Connection::timeouts() const {
  base::Lock hold(timeouts_lock_);
  return timeouts_;
}

// ---- Connecting

int32_t Connection::Connect() {
  if (!ChangeState(State::kClosed, State::kResolving)) return KRO_YN_WEBSOCKET_ERROR_INVALID_STATE;
  const Timeouts limits = timeouts();
  int32_t result =
      link_.Resolve(pool_, host_, limits.resolver_microseconds, limits.resolver_retries);
  state_ = result < 0 ? State::kClosed : State::kConnecting;
  if (result == 0) result = link_.Connect(host_, port_, tls_ ? &*tls_ : nullptr);
  if (result == 0) {
    result = ShakeHands();
    // This counts an abort as the server's fault, because a caller that has waited for minutes ends
    // the wait that way.
    link_.RateServer(result == 0 ? net::Rating::kUseful : net::Rating::kUseless);
  }
  if (result == 0) state_ = State::kOpen;
  return result;
}

int32_t Connection::ShakeHands() {
  const Handshake handshake({host_, path_, origin_, protocol_});
  uint8_t request[kLongestRequest];
  const int32_t size = handshake.WriteRequest(headers_, request);
  if (size < 0) return size;
  {
    base::Lock hold(send_lock_);
    if (const int32_t result = SendAll(std::span(request).first(size))) return result;
  }

  const int32_t received = ReceiveResponse();
  if (received < 0) return received;
  const auto response = std::span(response_).first(received);
  const int32_t result = handshake.CheckResponse(base::AsText(response.first(header_size_)));
  if (result < 0) return result;

  base::Lock hold(receive_lock_);
  const auto frames = response.subspan(header_size_);
  const auto room = stream_.Room();
  if (frames.size() > room.size()) return KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY;
  std::ranges::copy(frames, room.begin());
  stream_.Added(frames.size());
  return 0;
}

int32_t Connection::ReceiveResponse() {
  for (size_t received = 0; received < response_.size();) {
    const int32_t count = ReceiveSome(std::span(response_).subspan(received), platform::kNever);
    if (count == KRO_YN_WEBSOCKET_ERROR_DISCONNECTED) break;
    if (count < 0) return count;
    received += count;
    const size_t end = base::AsText(std::span(response_).first(received)).find(kHeaderEnd);
    if (end != std::string_view::npos) {
      header_size_ = end + kHeaderEnd.size();
      return static_cast<int32_t>(received);
    }
  }
  return KRO_YN_WEBSOCKET_ERROR_UPGRADE;
}

int32_t Connection::GetResponseStatus(int32_t* status) const {
  return ReadStatus(base::AsText(std::span(response_).first(header_size_)), status);
}

int32_t Connection::GetResponseHeader(const char* name, const char** value,
                                      uint32_t* length) const {
  if (state_ != State::kOpen) return KRO_YN_WEBSOCKET_ERROR_INVALID_STATE;
  return kroHttpParseResponseHeader(base::AsText(response_).data(),
                                    static_cast<uint32_t>(header_size_), name, value, length);
}

// ---- Receiving

int32_t Connection::Receive(std::span<uint8_t> buffer, KroYnWebSocketMessageType* type,
                            uint32_t* length) {
  if (state_ < State::kOpen) return KRO_YN_WEBSOCKET_ERROR_INVALID_STATE;
  base::Lock hold(receive_lock_);
  MessageStream::Message message;
  do {
    if (const int32_t result = NextMessage(buffer.size(), &message)) return result;
    // If the pong can't be sent, the next receive finds out why.
    if (message.opcode == Opcode::kPing) SendFrame(Opcode::kPong, message.payload);
  } while (message.opcode == Opcode::kPing || message.opcode == Opcode::kPong);

  const size_t size = message.payload.size();
  if (size > buffer.size()) return KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY;
  std::ranges::copy(message.payload, buffer.begin());
  if (message.opcode == Opcode::kText && size < buffer.size()) buffer[size] = 0;
  *type = TypeOf(message.opcode);
  *length = static_cast<uint32_t>(size);
  return 0;
}

int32_t Connection::NextMessage(size_t most, MessageStream::Message* message) {
  if (const int32_t aborted = link_.CheckAbort()) return aborted;
  if (!next_ping_) next_ping_ = NextPing();
  for (;;) {
    if (const int32_t taken = stream_.Take(most, message)) return std::min(taken, 0);
    const int32_t count = ReceiveSome(stream_.Room(), *next_ping_);
    if (count < 0) return count;
    stream_.Added(count);
    heard_since_ping_ |= count > 0;
    if (platform::Now() < *next_ping_) continue;

    // A router may forget a connection without telling anybody, and TCP would keep trying for a
    // quarter of an hour.
    if (!heard_since_ping_) return KRO_YN_WEBSOCKET_ERROR_DISCONNECTED;
    SendFrame(Opcode::kPing, base::AsBytes(kPingPayload));
    heard_since_ping_ = false;
    next_ping_ = NextPing();  // not earlier, since the ping may have waited for a large frame
  }
}

platform::Deadline Connection::NextPing() const {
  return ping_interval_.count() > 0 ? platform::After(ping_interval_) : platform::kNever;
}

int32_t Connection::ReceiveSome(std::span<uint8_t> room, platform::Deadline deadline) {
  for (;;) {
    if (const int32_t count = link_.Receive(room)) return count;
    const int32_t ready = link_.Await(Link::kToReceive, deadline);
    if (ready <= 0) return ready;
  }
}

// ---- Sending

int32_t Connection::Send(Opcode opcode, std::span<const uint8_t> payload) {
  if (state_ != State::kOpen) return KRO_YN_WEBSOCKET_ERROR_INVALID_STATE;
  return SendFrame(opcode, payload);
}

int32_t Connection::Shutdown() {
  if (!ChangeState(State::kOpen, State::kClosing)) return KRO_YN_WEBSOCKET_ERROR_INVALID_STATE;
  const int32_t result = SendFrame(Opcode::kClose, {});
  if (result < 0) return result;
  state_ = State::kOpen;
  return 0;
}

int32_t Connection::SendFrame(Opcode opcode, std::span<const uint8_t> payload) {
  base::Lock hold(send_lock_);
  if (const int32_t aborted = link_.CheckAbort()) return aborted;
  if (send_failure_ != 0) return send_failure_;
  // If the time runs out here, nothing of the frame has been sent, and the connection can still be
  // used.
  if (timeouts().send_microseconds > 0) {
    if (const int32_t result = AwaitRoomToSend()) return result;
  }

  Mask mask;
  platform::FillRandom(mask);
  uint8_t piece[kSendPiece];
  base::ByteWriter header{std::span<uint8_t>(piece)};
  WriteFrameHeader(header, opcode, payload.size(), mask);
  size_t done = 0;
  size_t filled = header.size();
  do {
    const auto part = payload.subspan(done, std::min(payload.size() - done, sizeof piece - filled));
    CopyMasked(part, piece + filled, mask, done);
    send_failure_ = SendAll({piece, filled + part.size()});
    if (send_failure_ != 0) return send_failure_;
    done += part.size();
    filled = 0;
  } while (done < payload.size());
  return static_cast<int32_t>(std::min<size_t>(header.size() + done, INT32_MAX));
}

int32_t Connection::SendAll(std::span<const uint8_t> bytes) {
  for (;;) {
    const int32_t count = link_.Send(bytes);
    if (count < 0) return count;
    bytes = bytes.subspan(count);
    if (bytes.empty()) return 0;
    if (const int32_t result = AwaitRoomToSend()) return result;
  }
}

int32_t Connection::AwaitRoomToSend() {
  const std::chrono::microseconds limit(timeouts().send_microseconds);
  const int32_t ready =
      link_.Await(Link::kToSend, limit.count() > 0 ? platform::After(limit) : platform::kNever);
  return ready == 0 ? KRO_YN_WEBSOCKET_ERROR_SEND_TIMEOUT : std::min(ready, 0);
}

}  // namespace KroYnWebSocket
