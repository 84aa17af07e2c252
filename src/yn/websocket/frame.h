// A WebSocket frame as it is sent:
//
//   1 byte     0x80 the last of its message, 0x70 reserved and ignored, 0x0f the opcode
//   1 byte     0x80 masked, 0x7f the payload's size; or 126 for a size in 2 more bytes, 127 in 8
//   4 bytes    the mask, if any
//   the payload, each byte XORed with the next byte of the mask, which repeats
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

#include "base/byte_writer.h"

namespace KroYnWebSocket {

enum class Opcode : uint8_t {
  kContinuation = 0,
  kText = 1,
  kBinary = 2,
  kClose = 8,
  kPing = 9,
  kPong = 10,
};
constexpr bool IsControl(Opcode opcode) { return opcode >= Opcode::kClose; }

using Mask = std::array<uint8_t, 4>;

struct FrameHeader {
  Opcode opcode;
  bool last;  // of its message
  uint64_t payload_size;
  Mask mask;  // all zeros if the frame has none
};

// Reads the header that `bytes` begin with, and returns its size. Returns 0 if more bytes are
// needed. Returns KRO_YN_WEBSOCKET_ERROR_PROTOCOL for an unknown opcode, and for a control frame
// that is too long or is only a part of its message.
int32_t ReadFrameHeader(std::span<const uint8_t> bytes, FrameHeader* header);

// Writes the header of a client's frame that is a whole message.
void WriteFrameHeader(base::ByteWriter& out, Opcode opcode, size_t payload_size, Mask mask);

// Copies a part of a payload, and masks or unmasks it on the way. `offset` is where in the payload
// the part begins. `to` may overlap `from` if it doesn't begin later.
void CopyMasked(std::span<const uint8_t> from, uint8_t* to, Mask mask, size_t offset = 0);

}  // namespace KroYnWebSocket
