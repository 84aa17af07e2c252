// Makes messages of received bytes, however they were split. Not safe from several threads.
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
    Opcode opcode;                     // never kContinuation
    std::span<const uint8_t> payload;  // stays until the next call
  };

  // A message, with the header of its last frame, has at most `capacity` bytes.
  MessageStream(size_t capacity, std::pmr::memory_resource* memory) : buffer_(capacity, memory) {}

  // Where the next bytes go, and how many have come. Not empty when Take has asked for more.
  std::span<uint8_t> Room();
  void Added(size_t count) { end_ += count; }

  // 1 with the next message, which may be a control frame from between the fragments of another; 0
  // when more bytes are needed. A failure stays: KRO_YN_WEBSOCKET_ERROR_PROTOCOL, or
  // KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY for what can never fit. Data of more than `most` bytes
  // gives that too, and waits for a caller with more room.
  int32_t Take(size_t most, Message* message);

 private:
  // Fragments are joined at the buffer's start as they come, so none is looked at twice:
  //
  //   | joined payloads | used up | not looked at | room |
  //                     joined_   next_           end_
  std::pmr::vector<uint8_t> buffer_;
  size_t joined_ = 0;
  size_t next_ = 0;
  size_t end_ = 0;
  std::optional<Opcode> unfinished_;  // of the message whose fragments those are
};

}  // namespace KroYnWebSocket
