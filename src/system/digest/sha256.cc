/*
 * Computes SHA-256 by joining the shared template BlockDigest to the constants and the block
 * function in Sha256. The public functions hand their arguments straight to Sha256Blocks, which
 * reports errors with the two codes named here. Sha256 itself holds no data, so progress between
 * calls lives in the caller's context.
 */
#include "system/digest/sha256.h"

#include <array>
#include <bit>

#include "system/digest/block_digest.h"
#include "system/digest/sha_transform.h"

namespace {

struct Sha256 {
  // Eight words, to match KroDigestContext<8> in the header and a digest of 8 * 4 = 32 bytes.
  static constexpr std::array<uint32_t, 8> kInitialState = {0x6a09e667, 0xbb67ae85, 0x3c6ef372,
                                                            0xa54ff53a, 0x510e527f, 0x9b05688c,
                                                            0x1f83d9ab, 0x5be0cd19};
  static constexpr std::endian kByteOrder = std::endian::big;
  static constexpr int32_t kNull = KRO_SHA256_ERROR_NULL;
  static constexpr int32_t kDamaged = KRO_SHA256_ERROR_DAMAGED_CONTEXT;

  static void Transform(uint32_t* state, const uint8_t* blocks, size_t count) {
    digest::BestSha().sha256(state, blocks, count);
  }
};

using Sha256Blocks = digest::BlockDigest<Sha256>;

}  // namespace

int32_t kroSha256Digest(const void* data, uint32_t size, uint8_t digest[32]) {
  return Sha256Blocks::Digest(data, size, digest);
}
int32_t kroSha256BlockInit(KroSha256Context* context) { return Sha256Blocks::Init(context); }
int32_t kroSha256BlockUpdate(KroSha256Context* context, const void* data, uint32_t size) {
  return Sha256Blocks::Update(context, data, size);
}
int32_t kroSha256BlockResult(KroSha256Context* context, uint8_t digest[32]) {
  return Sha256Blocks::Result(context, digest);
}
