// A frame on the wire:
//
//   1 byte     0x80 the last of its message, 0x70 reserved and ignored, 0x0f the opcode
//   1 byte     0x80 masked, 0x7f the payload's size; or 126 for a size in 2 more bytes, 127 in 8
//   4 bytes    the mask, if any
//   the payload, each byte XORed with the mask's next in turn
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
  bool last;
  uint64_t payload_size;
  Mask mask;  // zeros for none
};

// The size of the header that `bytes` begin with; 0 if it isn't whole yet;
// KRO_YN_WEBSOCKET_ERROR_PROTOCOL for an unknown opcode and a long or fragmented control frame.
int32_t ReadFrameHeader(std::span<const uint8_t> bytes, FrameHeader* header);

// Of a client's frame that is a whole message.
void WriteFrameHeader(base::ByteWriter& out, Opcode opcode, size_t payload_size, Mask mask);

// Masks or unmasks `from`, which begins `offset` bytes into its payload. `to` may overlap it, if it
// doesn't begin later.
void CopyMasked(std::span<const uint8_t> from, uint8_t* to, Mask mask, size_t offset = 0);

}  // namespace KroYnWebSocket
