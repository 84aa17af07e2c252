// SHA-1 and SHA-256 with the instructions that x86-64 processors have for them. Each step of a loop
// does four rounds of the algorithm.
#include "system/digest/sha_transform.h"

#if defined(__x86_64__)

#include <cpuid.h>
#include <immintrin.h>

// Lets the compiler use these instructions only in the marked functions. The rest of the file,
// including the check for them, still runs on processors that lack them.
#define USES_SHA_INSTRUCTIONS __attribute__((target("sha,sse4.1")))

namespace digest {
namespace {

bool HasShaInstructions() {
  unsigned a, b, c, d;
  // __get_cpuid returns 0 if the processor doesn't know the requested leaf, and then the registers
  // hold no answer.
  if (__get_cpuid(1, &a, &b, &c, &d) == 0 || (c & bit_SSE4_1) == 0) return false;
  return __get_cpuid_count(7, 0, &a, &b, &c, &d) != 0 && (b & bit_SHA) != 0;
}

// The pointers may be unaligned, so use them only with the `loadu` and `storeu` intrinsics. Adding
// 1 moves on by 16 bytes.
const __m128i* Vectors(const void* data) { return static_cast<const __m128i*>(data); }
__m128i* Vectors(void* data) { return static_cast<__m128i*>(data); }

// `function` is a template parameter because the instruction needs it as a constant; it selects
// the logic and the round constant. `i` counts groups of four rounds over the whole block, so
// function 2 runs groups 10 to 14.
template <int function>
USES_SHA_INSTRUCTIONS void Sha1TwentyRounds(__m128i& abcd, __m128i& e, __m128i (&words)[4]) {
#pragma GCC unroll 5
  for (int i = 5 * function; i < 5 * function + 5; ++i) {
    __m128i& word = words[i % 4];
    // Only in group 0 does `e` hold the real value. Later it holds `abcd` from before the previous
    // group, and sha1nexte rotates the `a` in it by 30 to get `e`.
    const __m128i sum = i == 0 ? _mm_add_epi32(e, word) : _mm_sha1nexte_epu32(e, word);
    e = abcd;
    abcd = _mm_sha1rnds4_epu32(abcd, sum, function);
    // Replaces these four words with those needed four groups later, so `sum` must be formed
    // first.
    word = _mm_sha1msg1_epu32(word, words[(i + 1) % 4]);
    word = _mm_xor_si128(word, words[(i + 2) % 4]);
    word = _mm_sha1msg2_epu32(word, words[(i + 3) % 4]);
  }
}

USES_SHA_INSTRUCTIONS void HardwareSha1(uint32_t* state, const uint8_t* blocks, size_t count) {
  // Reverses all 16 bytes: each word is read as big-endian, and the first lands in the highest
  // lane, where the SHA-1 instructions expect it. The shuffle by 0x1b does the same for the
  // state's words.
  const __m128i byte_order = _mm_set_epi64x(0x0001020304050607, 0x08090a0b0c0d0e0f);
  __m128i abcd = _mm_shuffle_epi32(_mm_loadu_si128(Vectors(state)), 0x1b);
  __m128i e = _mm_set_epi32(static_cast<int>(state[4]), 0, 0, 0);
  for (; count > 0; --count, blocks += 64) {
    __m128i words[4];
    for (int i = 0; i < 4; ++i) {
      words[i] = _mm_shuffle_epi8(_mm_loadu_si128(Vectors(blocks) + i), byte_order);
    }
    const __m128i abcd_before = abcd;
    const __m128i e_before = e;
    Sha1TwentyRounds<0>(abcd, e, words);
    Sha1TwentyRounds<1>(abcd, e, words);
    Sha1TwentyRounds<2>(abcd, e, words);
    Sha1TwentyRounds<3>(abcd, e, words);
    // Finishes the delayed rotation and adds the old value, which makes `e` a real value again for
    // group 0 of the next block.
    e = _mm_sha1nexte_epu32(e, e_before);
    abcd = _mm_add_epi32(abcd, abcd_before);
  }
  _mm_storeu_si128(Vectors(state), _mm_shuffle_epi32(abcd, 0x1b));
  state[4] = static_cast<uint32_t>(_mm_extract_epi32(e, 3));
}

USES_SHA_INSTRUCTIONS void HardwareSha256(uint32_t* state, const uint8_t* blocks, size_t count) {
  // Unlike in HardwareSha1, only the bytes within each word are reversed; the first word stays in
  // the lowest lane.
  const __m128i byte_order = _mm_set_epi64x(0x0c0d0e0f08090a0b, 0x0405060700010203);
  const __m128i abcd = _mm_shuffle_epi32(_mm_loadu_si128(Vectors(state)), 0x1b);
  const __m128i efgh = _mm_shuffle_epi32(_mm_loadu_si128(Vectors(state) + 1), 0x1b);
  __m128i abef = _mm_unpackhi_epi64(efgh, abcd);
  __m128i cdgh = _mm_unpacklo_epi64(efgh, abcd);
  for (; count > 0; --count, blocks += 64) {
    __m128i words[4];
    for (int i = 0; i < 4; ++i) {
      words[i] = _mm_shuffle_epi8(_mm_loadu_si128(Vectors(blocks) + i), byte_order);
    }
    const __m128i abef_before = abef;
    const __m128i cdgh_before = cdgh;
#pragma GCC unroll 16
    for (int i = 0; i < 16; ++i) {
      __m128i& word = words[i % 4];
      const __m128i last = words[(i + 3) % 4];
      const __m128i sum = _mm_add_epi32(word, _mm_loadu_si128(Vectors(kSha256Constants) + i));
      // Two rounds use the low two words of `sum` and return the new `abef`; the old one becomes
      // `cdgh`. The variables thus trade roles here, and the second call, with the high two words,
      // trades them back.
      cdgh = _mm_sha256rnds2_epu32(cdgh, abef, sum);
      abef = _mm_sha256rnds2_epu32(abef, cdgh, _mm_shuffle_epi32(sum, 0x0e));
      word = _mm_sha256msg1_epu32(word, words[(i + 1) % 4]);
      // Adds the words seven places back. For words 16 to 19 these are 9 to 12, which straddle two
      // vectors.
      word = _mm_add_epi32(word, _mm_alignr_epi8(last, words[(i + 2) % 4], 4));
      word = _mm_sha256msg2_epu32(word, last);
    }
    abef = _mm_add_epi32(abef, abef_before);
    cdgh = _mm_add_epi32(cdgh, cdgh_before);
  }
  _mm_storeu_si128(Vectors(state), _mm_shuffle_epi32(_mm_unpackhi_epi64(cdgh, abef), 0x1b));
  _mm_storeu_si128(Vectors(state) + 1, _mm_shuffle_epi32(_mm_unpacklo_epi64(cdgh, abef), 0x1b));
}

constexpr ShaTransforms kHardwareSha = {HardwareSha1, HardwareSha256};

}  // namespace

const ShaTransforms* HardwareSha() { return HasShaInstructions() ? &kHardwareSha : nullptr; }

}  // namespace digest

#else

// With null, BestSha falls back to kPortableSha.
const digest::ShaTransforms* digest::HardwareSha() { return nullptr; }

#endif
