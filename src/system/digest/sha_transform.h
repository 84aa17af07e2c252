// The innermost part of SHA-1 and SHA-256, which takes nearly all of their time. There are two
// implementations: one in plain C++, and one that uses the processor's own instructions for SHA.
#pragma once

#include <cstddef>
#include <cstdint>

namespace digest {

// Mixes `count` blocks of 64 bytes into the state of a digest (block_digest.h).
using BlockTransform = void(uint32_t* state, const uint8_t* blocks, size_t count);

// One implementation.
struct ShaTransforms {
  BlockTransform* sha1;
  BlockTransform* sha256;
};

// The implementation in plain C++, which every processor can run.
extern const ShaTransforms kPortableSha;

// Returns the implementation that uses the processor's instructions for SHA, or null if it has
// none. It is several times as fast as kPortableSha.
const ShaTransforms* HardwareSha();

// Returns the faster of the two implementations that this processor can run.
const ShaTransforms& BestSha();

// The round constants of SHA-256.
extern const uint32_t kSha256Constants[64];

}  // namespace digest
