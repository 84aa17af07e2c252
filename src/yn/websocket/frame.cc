#include "yn/websocket/frame.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "base/byte_reader.h"
#include "yn/websocket/websocket_error.h"

namespace KroYnWebSocket {
namespace {

constexpr uint8_t kLast = 0x80;
constexpr uint8_t kOpcodeBits = 0x0f;
constexpr uint8_t kMasked = 0x80;
constexpr uint8_t kSizeBits = 0x7f;
constexpr uint8_t kTwoBytes = 126;
constexpr uint8_t kEightBytes = 127;

bool IsAllowed(Opcode opcode, bool last, uint8_t size_field) {
  if (!IsControl(opcode)) return opcode <= Opcode::kBinary;
  return opcode <= Opcode::kPong && last && size_field < kTwoBytes;
}

}  // namespace

int32_t ReadFrameHeader(std::span<const uint8_t> bytes, FrameHeader* header) {
  base::ByteReader reader(bytes);
  const auto first = reader.Big<uint8_t>();
  const auto second = reader.Big<uint8_t>();
  const uint8_t size_field = second & kSizeBits;
  *header = {.opcode = static_cast<Opcode>(first & kOpcodeBits),
             .last = (first & kLast) != 0,
             .payload_size = size_field,
             .mask = {}};
  if (!IsAllowed(header->opcode, header->last, size_field)) return KRO_YN_WEBSOCKET_ERROR_PROTOCOL;
  if (size_field == kTwoBytes) header->payload_size = reader.Big<uint16_t>();
  if (size_field == kEightBytes) header->payload_size = reader.Big<uint64_t>();
  if ((second & kMasked) != 0) std::ranges::copy(reader.Block(sizeof(Mask)), header->mask.begin());
  return reader.ok() ? static_cast<int32_t>(bytes.size() - reader.left()) : 0;
}

void WriteFrameHeader(base::ByteWriter& out, Opcode opcode, size_t payload_size, Mask mask) {
  out.Big<uint8_t>(kLast | static_cast<uint8_t>(opcode));
  if (payload_size < kTwoBytes) {
    out.Big<uint8_t>(kMasked | static_cast<uint8_t>(payload_size));
  } else if (payload_size <= UINT16_MAX) {
    out.Big<uint8_t>(kMasked | kTwoBytes);
    out.Big<uint16_t>(static_cast<uint16_t>(payload_size));
  } else {
    out.Big<uint8_t>(kMasked | kEightBytes);
    out.Big<uint64_t>(payload_size);
  }
  out.Block(mask);
}

void CopyMasked(std::span<const uint8_t> from, uint8_t* to, Mask mask, size_t offset) {
  if (from.empty()) return;
  if (mask == Mask()) {
    memmove(to, from.data(), from.size());
    return;
  }
  uint8_t turned[sizeof(uint64_t)];
  for (size_t i = 0; i < sizeof turned; ++i) turned[i] = mask[(offset + i) % mask.size()];
  const auto wide = std::bit_cast<uint64_t>(turned);

  size_t done = 0;
  for (; done + sizeof wide <= from.size(); done += sizeof wide) {
    uint64_t word;
    memcpy(&word, &from[done], sizeof word);
    word ^= wide;
    memcpy(to + done, &word, sizeof word);
  }
  for (; done < from.size(); ++done) to[done] = from[done] ^ turned[done % sizeof turned];
}

}  // namespace KroYnWebSocket
