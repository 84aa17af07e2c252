/*
 * Computes SHA-1 by joining the shared template BlockDigest to the constants and the block
 * function in Sha1. The public functions hand their arguments straight to Sha1Blocks, which
 * reports errors with the two codes named here. Sha1 itself holds no data, so progress between
 * calls lives in the caller's context.
 */
#include "system/digest/sha1.h"

#include <array>
#include <bit>

#include "system/digest/block_digest.h"
#include "system/digest/sha_transform.h"

namespace {

struct Sha1 {
  static constexpr std::array<uint32_t, 5> kInitialState = {0x67452301, 0xefcdab89, 0x98badcfe,
                                                            0x10325476, 0xc3d2e1f0};
  static constexpr std::endian kByteOrder = std::endian::big;
  static constexpr int32_t kNull = KRO_SHA1_ERROR_NULL;
  static constexpr int32_t kDamaged = KRO_SHA1_ERROR_DAMAGED_CONTEXT;

  static void Transform(uint32_t* state, const uint8_t* blocks, size_t count) {
    // Both implementations take and leave the state as five plain words, so the choice cannot
    // change a digest.
    digest::BestSha().sha1(state, blocks, count);
  }
};

using Sha1Blocks = digest::BlockDigest<Sha1>;

}  // namespace

int32_t kroSha1Digest(const void* data, uint32_t size, uint8_t digest[20]) {
  return Sha1Blocks::Digest(data, size, digest);
}
int32_t kroSha1BlockInit(KroSha1Context* context) { return Sha1Blocks::Init(context); }
int32_t kroSha1BlockUpdate(KroSha1Context* context, const void* data, uint32_t size) {
  return Sha1Blocks::Update(context, data, size);
}
int32_t kroSha1BlockResult(KroSha1Context* context, uint8_t digest[20]) {
  return Sha1Blocks::Result(context, digest);
}
