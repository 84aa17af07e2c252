// What stands behind a handle. What its calls promise: websocket.h. Throws std::bad_alloc.
//
//   closed <-> resolving -> connecting -> open <-> closing
//
// A failed lookup goes back to closed. Any other failure stays where it happened. Closing lasts
// while the close message is on its way out, and forbids all but receiving.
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
  // Returns how many bytes have come, those behind the header too.
  int32_t ReceiveResponse();

  int32_t NextMessage(size_t most, MessageStream::Message* message) REQUIRES(receive_lock_);
  platform::Deadline NextPing() const;
  // How many bytes have come; 0 at the deadline.
  int32_t ReceiveSome(std::span<uint8_t> room, platform::Deadline deadline);

  int32_t SendFrame(Opcode opcode, std::span<const uint8_t> payload) EXCLUDES(send_lock_);
  int32_t SendAll(std::span<const uint8_t> bytes) REQUIRES(send_lock_);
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

  // What Connect writes is its own until it makes this kOpen.
  std::atomic<State> state_ = State::kClosed;
  Link link_;
  std::array<uint8_t, kLongestHandshake> response_;
  size_t header_size_ = 0;

  // Both are held while their side waits; a receiver takes the second for pings and pongs.
  base::Mutex receive_lock_;
  MessageStream stream_ GUARDED_BY(receive_lock_);
  // There is none before the first receive.
  std::optional<platform::Deadline> next_ping_ GUARDED_BY(receive_lock_);
  bool heard_since_ping_ GUARDED_BY(receive_lock_) = true;
  base::Mutex send_lock_;
  int32_t send_failure_ GUARDED_BY(send_lock_) = 0;
};

}  // namespace KroYnWebSocket
