#include "system/digest/md5.h"

#include <array>
#include <bit>
#include <cstring>

#include "system/digest/block_digest.h"

namespace {

constexpr uint32_t kSines[64] = {
    0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
    0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
    0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
    0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
    0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
    0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
    0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
    0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};

constexpr int kShifts[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};

constexpr size_t kWordFactors[4] = {1, 5, 3, 7};
constexpr size_t kWordOffsets[4] = {0, 1, 5, 0};

uint32_t Mix(size_t round, uint32_t x, uint32_t y, uint32_t z) {
  switch (round) {
    case 0:
      return z ^ (x & (y ^ z));
    case 1:
      // This could be "|" too, since the two parts have no common bits. But `x` is the value that
      // is ready last, and with "+" the processor can add everything else before it is.
      return (x & z) + (y & ~z);
    case 2:
      return x ^ (y ^ z);
    default:
      return y ^ (x | ~z);
  }
}

void TransformMd5(uint32_t* state, const uint8_t* blocks, size_t count) {
  for (; count > 0; --count, blocks += 64) {
    uint32_t words[16];
    static_assert(std::endian::native == std::endian::little);
    std::memcpy(words, blocks, sizeof(words));
    uint32_t v[4] = {state[0], state[1], state[2], state[3]};
    // The members of `v` change their places in each step. They can stay in registers only if the
    // loop is unrolled.
#pragma GCC unroll 64
    for (size_t i = 0; i < 64; ++i) {
      const size_t round = i / 16;
      const size_t word = (kWordFactors[round] * i + kWordOffsets[round]) % 16;
      uint32_t& a = v[(64 - i) % 4];
      const uint32_t b = v[(65 - i) % 4];
      a += kSines[i] + words[word];
      a += Mix(round, b, v[(66 - i) % 4], v[(67 - i) % 4]);
      a = b + std::rotl(a, kShifts[round][i % 4]);
    }
    for (size_t i = 0; i < 4; ++i) state[i] += v[i];
  }
}

struct Md5 {
  static constexpr std::array<uint32_t, 4> kInitialState = {0x67452301, 0xefcdab89, 0x98badcfe,
                                                            0x10325476};
  static constexpr std::endian kByteOrder = std::endian::little;
  static constexpr int32_t kNull = KRO_MD5_ERROR_NULL;
  static constexpr int32_t kDamaged = KRO_MD5_ERROR_DAMAGED_CONTEXT;
  static constexpr auto Transform = TransformMd5;
};

using Md5Blocks = digest::BlockDigest<Md5>;

}  // namespace

int32_t kroMd5Digest(const void* data, uint32_t size, uint8_t digest[16]) {
  return Md5Blocks::Digest(data, size, digest);
}
int32_t kroMd5BlockInit(KroMd5Context* context) { return Md5Blocks::Init(context); }
int32_t kroMd5BlockUpdate(KroMd5Context* context, const void* data, uint32_t size) {
  return Md5Blocks::Update(context, data, size);
}
int32_t kroMd5BlockResult(KroMd5Context* context, uint8_t digest[16]) {
  return Md5Blocks::Result(context, digest);
}
