/*
 * Mixes message blocks into SHA-1 and SHA-256 states in portable C++, and chooses between this
 * code and the processor's instructions. Both portable functions work on copies of the state and
 * add them back after each block, so the next block starts from the sum. Callers reach them
 * through the table that BestSha returns.
 */
#include "system/digest/sha_transform.h"

#include <bit>

namespace digest {
namespace {

// The bytes 01 02 03 04 give 0x01020304 on any processor. Widening before the shift keeps a first
// byte of 0x80 or more out of the sign bit of an int.
uint32_t LoadBig(const uint8_t* bytes) {
  return uint32_t{bytes[0]} << 24 | uint32_t{bytes[1]} << 16 | uint32_t{bytes[2]} << 8 | bytes[3];
}

// In the two functions below, the members of `v` and of `words` change their places in each step.
// They can stay in registers only if the loops are unrolled.

void PortableSha1(uint32_t* state, const uint8_t* blocks, size_t count) {
  for (; count > 0; --count, blocks += 64) {
    uint32_t words[16];
    for (size_t i = 0; i < 16; ++i) words[i] = LoadBig(blocks + 4 * i);
    uint32_t v[5] = {state[0], state[1], state[2], state[3], state[4]};
#pragma GCC unroll 80
    for (size_t i = 0; i < 80; ++i) {
      uint32_t& word = words[i % 16];
      if (i >= 16) {
        // Sixteen words are enough because word i replaces word i - 16. Step 16 combines words 0,
        // 2, 8 and 13 and overwrites word 0.
        word ^= words[(i + 2) % 16] ^ words[(i + 8) % 16] ^ words[(i + 13) % 16];
        word = std::rotl(word, 1);
      }
      // The roles move instead of the values. In step 0, `a` is v[0] and `e` is v[4]; in step 1,
      // v[4] is the new `a` and v[0] has become `b`. After 80 steps, a multiple of 5, each role is
      // back at its own index, as the final addition needs.
      const uint32_t a = v[(80 - i) % 5];
      uint32_t& b = v[(81 - i) % 5];
      const uint32_t c = v[(82 - i) % 5];
      const uint32_t d = v[(83 - i) % 5];
      uint32_t& e = v[(84 - i) % 5];
      e += word + std::rotl(a, 5);
      if (i < 20) {
        e += 0x5a827999 + (d ^ (b & (c ^ d)));
      } else if (i < 40) {
        e += 0x6ed9eba1 + (b ^ c ^ d);
      } else if (i < 60) {
        // The majority of b, c and d. The two terms never have a bit in common, so adding them
        // carries nothing.
        e += 0x8f1bbcdc + (b & c) + (d & (b ^ c));
      } else {
        e += 0xca62c1d6 + (b ^ c ^ d);
      }
      b = std::rotl(b, 30);
    }
    for (size_t i = 0; i < 5; ++i) state[i] += v[i];
  }
}

void PortableSha256(uint32_t* state, const uint8_t* blocks, size_t count) {
  for (; count > 0; --count, blocks += 64) {
    uint32_t words[16];
    for (size_t i = 0; i < 16; ++i) words[i] = LoadBig(blocks + 4 * i);
    uint32_t v[8];
    for (size_t i = 0; i < 8; ++i) v[i] = state[i];
#pragma GCC unroll 64
    for (size_t i = 0; i < 64; ++i) {
      uint32_t& word = words[i % 16];
      if (i >= 16) {
        const uint32_t w1 = words[(i + 1) % 16];
        const uint32_t w14 = words[(i + 14) % 16];
        // Relative to step i, these are words i - 16, i - 7, i - 15 and i - 2. The last term of
        // each group is a plain shift, not a rotation.
        word += words[(i + 9) % 16] + (std::rotr(w1, 7) ^ std::rotr(w1, 18) ^ w1 >> 3) +
                (std::rotr(w14, 17) ^ std::rotr(w14, 19) ^ w14 >> 10);
      }
      const uint32_t a = v[(64 - i) % 8];
      const uint32_t b = v[(65 - i) % 8];
      const uint32_t c = v[(66 - i) % 8];
      uint32_t& d = v[(67 - i) % 8];
      const uint32_t e = v[(68 - i) % 8];
      const uint32_t f = v[(69 - i) % 8];
      const uint32_t g = v[(70 - i) % 8];
      uint32_t& h = v[(71 - i) % 8];
      h += kSha256Constants[i] + word + (g ^ (e & (f ^ g))) +
           (std::rotr(e, 6) ^ std::rotr(e, 11) ^ std::rotr(e, 25));
      // `h` must hold only the first sum here; the line after it completes `h`, which is the next
      // step's `a`, while `d` becomes its `e`.
      d += h;
      h += (b ^ ((a ^ b) & (b ^ c))) + (std::rotr(a, 2) ^ std::rotr(a, 13) ^ std::rotr(a, 22));
    }
    for (size_t i = 0; i < 8; ++i) state[i] += v[i];
  }
}

}  // namespace

const uint32_t kSha256Constants[64] = {
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5,
    0xd807aa98, 0x12835b01, 0x243185be, 0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174,
    0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa, 0x5cb0a9dc, 0x76f988da,
    0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967,
    0x27b70a85, 0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85,
    0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3, 0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070,
    0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f, 0x682e6ff3,
    0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};

const ShaTransforms kPortableSha = {PortableSha1, PortableSha256};

const ShaTransforms& BestSha() {
  // The processor is asked once, at the first call; C++ makes this initialization safe between
  // threads.
  static const ShaTransforms* const hardware = HardwareSha();
  return hardware != nullptr ? *hardware : kPortableSha;
}

}  // namespace digest
