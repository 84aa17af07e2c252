// The object that a WebSocket handle stands for. websocket.h describes its functions. Here they
// throw std::bad_alloc if there is no memory, and websocket.cc turns that into a result code.
//
//   closed <-> resolving -> connecting -> open <-> closing
//
// If the name lookup fails, the connection is closed again, and Connect may be repeated. After any
// other failure it stays in the state that it was in. It is "closing" while it sends its close
// message: Receive still works then, but Send is refused.
#pragma once

#include <array>
#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>
#include <span>

#include "base/mutex.h"
#include "platform/clock.h"
#include "yn/websocket/handshake.h"
#include "yn/websocket/link.h"
#include "yn/websocket/message_stream.h"
#include "yn/websocket/request_headers.h"
#include "yn/websocket/websocket.h"

namespace KroYnWebSocket {

class Connection {
 public:
  struct Timeouts {
    int32_t resolver_retries = 0;
    int32_t resolver_microseconds = 0;
    int32_t send_microseconds = 0;
  };

  explicit Connection(const KroYnWebSocketOpenParam& param);

  RequestHeaders& headers() { return headers_; }
  void SetTimeouts(const Timeouts& timeouts) EXCLUDES(timeouts_lock_);

  int32_t Connect() EXCLUDES(receive_lock_, send_lock_);
  void AvoidServer() const { link_.RateServer(net::Rating::kUseless); }
  int32_t GetResponseStatus(int32_t* status) const;
  int32_t GetResponseHeader(const char* name, const char** value, uint32_t* length) const;
  int32_t Send(Opcode opcode, std::span<const uint8_t> payload) EXCLUDES(send_lock_);
  int32_t Shutdown() EXCLUDES(send_lock_);
  int32_t Receive(std::span<uint8_t> buffer, KroYnWebSocketMessageType* type, uint32_t* length)
      EXCLUDES(receive_lock_, send_lock_);
  void Abort() { link_.Abort(); }

  KroYnWebSocketHandle id = 0;

 private:
  enum class State { kClosed, kResolving, kConnecting, kOpen, kClosing };

  bool ChangeState(State from, State to) { return state_.compare_exchange_strong(from, to); }
  Timeouts timeouts() const EXCLUDES(timeouts_lock_);

  int32_t ShakeHands() EXCLUDES(receive_lock_, send_lock_);
  // Receives the answer to the handshake into `response_`. Returns how many bytes have come, which
  // may include the first frames.
  int32_t ReceiveResponse();

  // Receives until there is a whole message, and sends pings while it waits.
  int32_t NextMessage(size_t most, MessageStream::Message* message) REQUIRES(receive_lock_);
  // Returns the time of the next ping, counted from now.
  platform::Deadline NextPing() const;
  // Waits for bytes and returns how many have come, or 0 if none have by the deadline.
  int32_t ReceiveSome(std::span<uint8_t> room, platform::Deadline deadline);

  int32_t SendFrame(Opcode opcode, std::span<const uint8_t> payload) EXCLUDES(send_lock_);
  int32_t SendAll(std::span<const uint8_t> bytes) REQUIRES(send_lock_);
  // Waits until the socket takes bytes again, or the send time-out has passed.
  int32_t AwaitRoomToSend() REQUIRES(send_lock_);

  const KroYnAllocator allocator_;
  kro::yn::AllocatorResource memory_{&allocator_};

  char host_[129];
  char path_[257];
  char origin_[257];
  char protocol_[65];
  const uint16_t port_;
  const int32_t pool_;
  const std::optional<Link::Tls> tls_;
  const std::chrono::microseconds ping_interval_;
  RequestHeaders headers_{&memory_};

  mutable base::Mutex timeouts_lock_;
  Timeouts timeouts_ GUARDED_BY(timeouts_lock_);

  // Connect sets this to kOpen last. Until then no other thread reads what Connect writes.
  std::atomic<State> state_ = State::kClosed;
  Link link_;
  std::array<uint8_t, kLongestAnswer> response_;
  size_t header_size_ = 0;

  // Held by a thread that receives, even while it waits.
  base::Mutex receive_lock_;
  MessageStream stream_ GUARDED_BY(receive_lock_);
  // Has no value before the first receive.
  std::optional<platform::Deadline> next_ping_ GUARDED_BY(receive_lock_);
  bool heard_since_ping_ GUARDED_BY(receive_lock_) = true;
  // Held by a thread that sends, even while it waits. A receiving thread takes it, after
  // `receive_lock_`, to send pings and pongs.
  base::Mutex send_lock_;
  int32_t send_failure_ GUARDED_BY(send_lock_) = 0;
};

}  // namespace KroYnWebSocket
