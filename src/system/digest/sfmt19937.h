// Random numbers by SFMT-19937, the SIMD-oriented Fast Mersenne Twister with its published
// parameters: the same seed gives the same numbers everywhere. Not for secrets: who has seen enough
// numbers knows the rest.
//
// The caller owns the generator. One thread at a time may use it.
#pragma once

#include <cstdint>

#include "base/result.h"

constexpr int32_t KRO_SFMT_ERROR_NULL = base::ErrorCode(0x80490700);
constexpr int32_t KRO_SFMT_ERROR_FILL = base::ErrorCode(0x80490701);

struct KroSfmt19937 {
  int32_t index;  // words already handed out; 624 when the next draw makes new ones
  uint32_t words[624];
};

int32_t kroSfmt19937InitGenRand(KroSfmt19937* generator, uint32_t seed);
int32_t kroSfmt19937InitByArray(KroSfmt19937* generator, const uint32_t* key, int32_t key_length);

uint32_t kroSfmt19937GenRand32(KroSfmt19937* generator);
// After an odd number of 32-bit draws the first high half is 0.
uint64_t kroSfmt19937GenRand64(KroSfmt19937* generator);

// Many numbers at once, the same as single draws give. Only for a generator that is freshly seeded
// or has only filled arrays since. `count` is a multiple of 4 and at least 624.
int32_t kroSfmt19937FillArray32(KroSfmt19937* generator, uint32_t* numbers, uint32_t count);
// `count` is a multiple of 2 and at least 312.
int32_t kroSfmt19937FillArray64(KroSfmt19937* generator, uint64_t* numbers, uint32_t count);
