#include "system/digest/sfmt19937.h"

#include <algorithm>
#include <bit>
#include <cstddef>
#include <cstring>

namespace {

// Four words that the generator treats as one number of 128 bits.
using Value [[gnu::vector_size(16)]] = uint32_t;
// The same four words in the caller's memory, which may begin at any word. The type says that they
// needn't be aligned to 16 bytes. No function may have a parameter of this type, because GCC 14 for
// 64-bit ARM then ends with an internal error.
using Block [[gnu::vector_size(16), gnu::aligned(4), gnu::may_alias]] = uint32_t;
using Bytes [[gnu::vector_size(16)]] = uint8_t;
static_assert(std::endian::native == std::endian::little, "byte 0 is the lowest of a block");

constexpr int32_t kWords = 624;
constexpr size_t kBlocks = kWords / 4;
constexpr size_t kAhead = 122;

// Computes a new block. It depends on the block that it replaces, on the one that is `kAhead`
// blocks after that, and on the last two that have been computed.
Value Recursion(Value replaced, Value ahead, Value second_newest, Value newest) {
  constexpr Value kMask = {0xdfffffef, 0xddfecb7f, 0xbffaffff, 0xbffffff6};
  constexpr Bytes kZero = {};
  const auto replaced_left_8 = reinterpret_cast<Value>(
      __builtin_shufflevector(kZero, reinterpret_cast<Bytes>(replaced), 0, 16, 17, 18, 19, 20, 21,
                              22, 23, 24, 25, 26, 27, 28, 29, 30));
  const auto second_newest_right_8 = reinterpret_cast<Value>(
      __builtin_shufflevector(reinterpret_cast<Bytes>(second_newest), kZero, 1, 2, 3, 4, 5, 6, 7, 8,
                              9, 10, 11, 12, 13, 14, 15, 16));
  return replaced ^ replaced_left_8 ^ ((ahead >> 11) & kMask) ^ second_newest_right_8 ^
         (newest << 18);
}

// Computes `count` blocks and stores them at `out`, which may be the same memory as `replaced`.
// `newest` points to the last two blocks that were computed before.
void Generate(const Block* replaced, const Block* ahead, const Block* newest, Block* out,
              size_t count) {
  Value a = newest[0];
  Value b = newest[1];
  for (size_t i = 0; i < count; ++i) {
    const Value made = Recursion(replaced[i], ahead[i], a, b);
    out[i] = made;
    a = b;
    b = made;
  }
}

// Computes the 156 blocks that follow those of `state`. `out` may be the same memory as `state`.
void GenerateState(const Block* state, Block* out) {
  constexpr size_t kFirst = kBlocks - kAhead;
  Generate(state, state + kAhead, state + kBlocks - 2, out, kFirst);
  Generate(state + kFirst, out, out + kFirst - 2, out + kFirst, kAhead);
}

// Computes new words if all have been used.
void Refill(KroSfmt19937& generator) {
  if (generator.index < kWords) return;
  auto* state = reinterpret_cast<Block*>(generator.words);
  GenerateState(state, state);
  generator.index = 0;
}

int32_t Fill(KroSfmt19937* generator, void* numbers, uint32_t count, uint32_t numbers_in_block) {
  if (generator == nullptr || numbers == nullptr) return KRO_SFMT_ERROR_NULL;
  const size_t blocks = count / numbers_in_block;
  if (count % numbers_in_block != 0 || blocks < kBlocks || generator->index != kWords) {
    return KRO_SFMT_ERROR_FILL;
  }
  auto* out = static_cast<Block*>(numbers);
  GenerateState(reinterpret_cast<const Block*>(generator->words), out);
  Generate(out, out + kAhead, out + kBlocks - 2, out + kBlocks, blocks - kBlocks);
  std::memcpy(generator->words, out + blocks - kBlocks, sizeof(generator->words));
  return 0;
}

// Makes sure that the generator's numbers don't repeat too early. That is only certain if an odd
// number of these bits is set in the first block.
void CertifyPeriod(KroSfmt19937& generator) {
  constexpr uint32_t kParity[4] = {0x00000001, 0x00000000, 0x00000000, 0x13c9e684};
  uint32_t bits = 0;
  for (size_t i = 0; i < 4; ++i) bits ^= generator.words[i] & kParity[i];
  if (std::popcount(bits) % 2 == 0) generator.words[0] ^= 1;
}

}  // namespace

int32_t kroSfmt19937InitGenRand(KroSfmt19937* generator, uint32_t seed) {
  if (generator == nullptr) return KRO_SFMT_ERROR_NULL;
  uint32_t word = seed;
  for (uint32_t i = 0; i < kWords; ++i) {
    if (i > 0) word = 1812433253 * (word ^ (word >> 30)) + i;
    generator->words[i] = word;
  }
  generator->index = kWords;
  CertifyPeriod(*generator);
  return 0;
}

int32_t kroSfmt19937InitByArray(KroSfmt19937* generator, const uint32_t* key, int32_t key_length) {
  if (generator == nullptr || key == nullptr) return KRO_SFMT_ERROR_NULL;
  constexpr uint32_t kLag = 11;
  constexpr uint32_t kMiddle = (kWords - kLag) / 2;
  auto& words = generator->words;
  std::memset(words, 0x8b, sizeof(words));
  // The words form a ring: the first one follows the last. Each step mixes three of them into one,
  // and adds the result to two others.
  const auto at = [&words](uint32_t i) -> uint32_t& { return words[i % kWords]; };

  const uint32_t length = static_cast<uint32_t>(std::max(key_length, 0));
  const uint32_t steps = std::max<uint32_t>(length + 1, kWords);
  for (uint32_t step = 0; step < steps; ++step) {
    const uint32_t i = step % kWords;
    uint32_t mixed = at(i) ^ at(i + kMiddle) ^ at(i + kWords - 1);
    mixed = 1664525 * (mixed ^ (mixed >> 27));
    at(i + kMiddle) += mixed;
    mixed += step == 0 ? length : step <= length ? key[step - 1] + i : i;
    at(i + kMiddle + kLag) += mixed;
    at(i) = mixed;
  }
  for (uint32_t step = steps; step < steps + kWords; ++step) {
    const uint32_t i = step % kWords;
    uint32_t mixed = at(i) + at(i + kMiddle) + at(i + kWords - 1);
    mixed = 1566083941 * (mixed ^ (mixed >> 27));
    at(i + kMiddle) ^= mixed;
    mixed -= i;
    at(i + kMiddle + kLag) ^= mixed;
    at(i) = mixed;
  }
  generator->index = kWords;
  CertifyPeriod(*generator);
  return 0;
}

uint32_t kroSfmt19937GenRand32(KroSfmt19937* generator) {
  Refill(*generator);
  return generator->words[generator->index++];
}

uint64_t kroSfmt19937GenRand64(KroSfmt19937* generator) {
  const uint64_t low = kroSfmt19937GenRand32(generator);
  if (generator->index % 2 == 0) return low;
  return low | uint64_t{kroSfmt19937GenRand32(generator)} << 32;
}

int32_t kroSfmt19937FillArray32(KroSfmt19937* generator, uint32_t* numbers, uint32_t count) {
  return Fill(generator, numbers, count, 4);
}

int32_t kroSfmt19937FillArray64(KroSfmt19937* generator, uint64_t* numbers, uint32_t count) {
  return Fill(generator, numbers, count, 2);
}
