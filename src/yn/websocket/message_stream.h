// Puts messages together from the bytes that a connection receives, however they were split. Only
// one thread at a time may use it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>
#include <optional>
#include <span>
#include <vector>

#include "yn/websocket/frame.h"

namespace KroYnWebSocket {

class MessageStream {
 public:
  struct Message {
    Opcode opcode;                     // that of the first frame, so never kContinuation
    std::span<const uint8_t> payload;  // valid until the next call
  };

  // `capacity` is the size of the buffer. It has to hold a message together with the header of its
  // last frame.
  MessageStream(size_t capacity, std::pmr::memory_resource* memory) : buffer_(capacity, memory) {}

  // Returns where to put the next bytes. There is always room after Take has returned 0.
  std::span<uint8_t> Room();
  // Must be called when `count` bytes have been written to Room().
  void Added(size_t count) { end_ += count; }

  // Returns 1 and the next message, or 0 if more bytes are needed. A control message may come
  // between the frames of another message.
  //
  // Returns KRO_YN_WEBSOCKET_ERROR_PROTOCOL for frames that the protocol forbids, and
  // KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY for a message that doesn't fit into the buffer. Every
  // later call then fails in the same way. Take also returns KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY
  // for a text or binary message of more than `most` bytes. That message stays, so a caller with
  // more room can still take it.
  int32_t Take(size_t most, Message* message);

 private:
  // The payloads of an unfinished message are joined at the buffer's start as they come, so no byte
  // is read twice:
  //
  //   | joined payloads | used up | not looked at | room |
  //                     joined_   next_           end_
  std::pmr::vector<uint8_t> buffer_;
  size_t joined_ = 0;
  size_t next_ = 0;
  size_t end_ = 0;
  std::optional<Opcode> unfinished_;  // the opcode of that message
};

}  // namespace KroYnWebSocket
