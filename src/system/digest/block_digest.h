// What MD5, SHA-1 and SHA-256 have in common. They cut the message into blocks of 64 bytes and mix
// each block into a few numbers, the state, which becomes the digest at the end. The last block is
// filled up with zeros and the message's length. An `Algorithm` defines what differs:
//
//   kInitialState     the state before the first block
//   kByteOrder        the byte order of the length and of the digest
//   kNull, kDamaged   the result codes for a null pointer and for a damaged context
//   Transform         mixes blocks into the state
#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <span>

#include "system/digest/digest_context.h"

namespace digest {

template <typename Algorithm>
class BlockDigest {
 public:
  using Context = KroDigestContext<Algorithm::kInitialState.size()>;

  // Computes the digest of a message in one call.
  static int32_t Digest(const void* data, uint32_t size, uint8_t* digest) {
    Context context;
    Init(&context);
    const int32_t result = Update(&context, data, size);
    return result == 0 ? Result(&context, digest) : result;
  }

  // Begins a message that comes in pieces.
  static int32_t Init(Context* context) {
    if (context == nullptr) return Algorithm::kNull;
    // Callers store whole contexts, so the gaps between the members must not hold old memory.
    std::memset(context, 0, sizeof(*context));
    std::ranges::copy(Algorithm::kInitialState, context->state);
    return 0;
  }

  // Adds the next piece of the message.
  static int32_t Update(Context* context, const void* data, uint32_t size) {
    if (context == nullptr || data == nullptr) return Algorithm::kNull;
    if (context->buffered >= kBlockSize) return Algorithm::kDamaged;
    Add(*context, {static_cast<const uint8_t*>(data), size});
    return 0;
  }

  // Stores the digest of all pieces so far. More pieces may follow.
  static int32_t Result(Context* context, uint8_t* digest) {
    if (context == nullptr || digest == nullptr) return Algorithm::kNull;
    if (context->buffered >= kBlockSize) return Algorithm::kDamaged;
    if (context->result_taken == 0) TakeResult(*context);
    std::ranges::copy(context->digest, digest);
    return 0;
  }

 private:
  static constexpr size_t kBlockSize = sizeof(Context::block);

  static void Add(Context& context, std::span<const uint8_t> data) {
    context.length += data.size();
    context.result_taken = 0;
    if (context.buffered > 0) {
      const size_t count = std::min(data.size(), kBlockSize - context.buffered);
      std::ranges::copy(data.first(count), context.block + context.buffered);
      context.buffered = static_cast<uint16_t>(context.buffered + count);
      data = data.subspan(count);
      if (context.buffered < kBlockSize) return;
      Algorithm::Transform(context.state, context.block, 1);
    }
    const size_t blocks = data.size() / kBlockSize;
    Algorithm::Transform(context.state, data.data(), blocks);
    data = data.subspan(blocks * kBlockSize);
    std::ranges::copy(data, context.block);
    context.buffered = static_cast<uint16_t>(data.size());
  }

  // Computes the digest and keeps it in the context. The state and the unfinished block stay as
  // they are, because more pieces of the message may follow.
  static void TakeResult(Context& context) {
    std::array<uint8_t, 2 * kBlockSize> end{};
    std::copy_n(context.block, context.buffered, end.begin());
    end[context.buffered] = 0x80;
    const size_t size =
        context.buffered + 1 + sizeof(uint64_t) <= kBlockSize ? kBlockSize : 2 * kBlockSize;
    Store(8 * context.length, &end[size - sizeof(uint64_t)]);

    auto state = std::to_array(context.state);
    Algorithm::Transform(state.data(), end.data(), size / kBlockSize);
    uint8_t* out = context.digest;
    for (const uint32_t word : state) out = Store(word, out);
    context.result_taken = 1;
  }

  // Writes a number to `out` and returns the place after it.
  template <typename T>
  static uint8_t* Store(T number, uint8_t* out) {
    for (size_t i = 0; i < sizeof(T); ++i) {
      const size_t place = Algorithm::kByteOrder == std::endian::big ? sizeof(T) - 1 - i : i;
      *out++ = static_cast<uint8_t>(number >> (8 * place));
    }
    return out;
  }
};

}  // namespace digest
