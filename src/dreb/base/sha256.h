// SHA-256 with a state that can be stored, so that a digest can be continued after a restart. Error
// codes are those of the digest library.
#pragma once

#include <cstdint>
#include <cstring>

#include "dreb/base/buffer.h"
#include "dreb/base/dreb_error.h"
#include "system/digest/sha256.h"

namespace oru {

class OruSha256 {
 public:
  static constexpr size_t kStateSize = sizeof(KroSha256Context);

  static int32_t Digest(const void* data, uint32_t size, uint8_t digest[32]) {
    return kroSha256Digest(data, size, digest);
  }

  int32_t Init() { return kroSha256BlockInit(&context_); }
  int32_t Update(const void* data, uint32_t size) {
    return kroSha256BlockUpdate(&context_, data, size);
  }
  int32_t Result(uint8_t (&digest)[32]) { return kroSha256BlockResult(&context_, digest); }

  int32_t Store(OruBuffer& state) const { return state.assign(&context_, kStateSize); }
  int32_t Restore(const OruBuffer& state) {
    if (state.size() != kStateSize) return kBadArgument;
    memcpy(&context_, state.data(), kStateSize);
    return 0;
  }
  int32_t Store(uint8_t (&state)[kStateSize]) const {
    memcpy(state, &context_, kStateSize);
    return 0;
  }
  int32_t Restore(const uint8_t (&state)[kStateSize]) {
    memcpy(&context_, state, kStateSize);
    return 0;
  }

 private:
  KroSha256Context context_ = {};
};

}  // namespace oru
