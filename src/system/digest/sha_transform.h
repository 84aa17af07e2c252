// The inner work of SHA-1 and SHA-256: takes whole blocks of 64 bytes into the chaining value.
#pragma once

#include <cstddef>
#include <cstdint>

namespace digest {

using BlockTransform = void(uint32_t* state, const uint8_t* blocks, size_t count);

struct ShaTransforms {
  BlockTransform* sha1;
  BlockTransform* sha256;
};

extern const ShaTransforms kPortableSha;

// By the processor's own SHA instructions, several times as fast; null if it has none.
const ShaTransforms* HardwareSha();

// The better of the two.
const ShaTransforms& BestSha();

extern const uint32_t kSha256Constants[64];

}  // namespace digest
