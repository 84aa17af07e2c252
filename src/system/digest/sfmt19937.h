// A generator of random numbers, SFMT-19937 (the "SIMD-oriented Fast Mersenne Twister") with its
// published parameters. The same seed gives the same numbers everywhere. Keys and other secrets
// must not come from it: whoever has seen enough of its numbers can compute the next ones.
//
// The caller provides the memory for the generator. Only one thread at a time may use it.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_SFMT_ERROR_NULL = base::ErrorCode(0x80490700);
// kroSfmt19937FillArray32 or kroSfmt19937FillArray64 was called with a wrong `count`, or after
// single numbers had been taken.
constexpr int32_t KRO_SFMT_ERROR_FILL = base::ErrorCode(0x80490701);

struct KroSfmt19937 {
  int32_t index;  // how many of the words have been used; at 624 the next call makes new ones
  uint32_t words[624];
};

// Starts the generator with a seed of 32 bits.
int32_t kroSfmt19937InitGenRand(KroSfmt19937* generator, uint32_t seed);
// Starts the generator with a longer seed, of `key_length` numbers.
int32_t kroSfmt19937InitByArray(KroSfmt19937* generator, const uint32_t* key, int32_t key_length);

uint32_t kroSfmt19937GenRand32(KroSfmt19937* generator);
// Returns two 32-bit numbers as one, if an even number of them has been used so far. Otherwise it
// uses only one, and the high half of the result is 0.
uint64_t kroSfmt19937GenRand64(KroSfmt19937* generator);

// Stores the next `count` numbers, those that kroSfmt19937GenRand32 would return. `count` must be a
// multiple of 4 and at least 624. Call this only if no single numbers have been taken from the
// generator since it was started; otherwise it can fail with KRO_SFMT_ERROR_FILL.
int32_t kroSfmt19937FillArray32(KroSfmt19937* generator, uint32_t* numbers, uint32_t count);
// Stores the next `count` numbers, those that kroSfmt19937GenRand64 would return. `count` must be a
// multiple of 2 and at least 312. Call this only if no single numbers have been taken from the
// generator since it was started; otherwise it can fail with KRO_SFMT_ERROR_FILL.
int32_t kroSfmt19937FillArray64(KroSfmt19937* generator, uint64_t* numbers, uint32_t count);
