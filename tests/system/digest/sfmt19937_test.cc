#include "system/digest/sfmt19937.h"

#include <gmock/gmock.h>

#include <vector>

namespace {

using testing::ElementsAre;

KroSfmt19937 Seeded(uint32_t seed) {
  KroSfmt19937 generator;
  EXPECT_EQ(kroSfmt19937InitGenRand(&generator, seed), 0);
  return generator;
}

std::vector<uint32_t> Draw32(KroSfmt19937& generator, size_t count) {
  std::vector<uint32_t> numbers(count);
  for (uint32_t& number : numbers) number = kroSfmt19937GenRand32(&generator);
  return numbers;
}

std::vector<uint64_t> Draw64(KroSfmt19937& generator, size_t count) {
  std::vector<uint64_t> numbers(count);
  for (uint64_t& number : numbers) number = kroSfmt19937GenRand64(&generator);
  return numbers;
}

TEST(Sfmt19937, GivesThePublishedNumbers) {
  KroSfmt19937 generator = Seeded(1234);
  EXPECT_THAT(Draw32(generator, 5),
              ElementsAre(3440181298, 1564997079, 1510669302, 2930277156, 1452439940));
  EXPECT_EQ(Draw32(generator, 999'995).back(), 3290568858);

  generator = Seeded(4321);
  EXPECT_THAT(Draw64(generator, 3),
              ElementsAre(16924766246869039260u, 8201438687333352714u, 2265290287015001750u));

  const uint32_t key[] = {0x1234, 0x5678, 0x9abc, 0xdef0};
  ASSERT_EQ(kroSfmt19937InitByArray(&generator, key, 4), 0);
  EXPECT_THAT(Draw32(generator, 5),
              ElementsAre(2920711183, 3885745737, 3501893680, 856470934, 1421864068));
}

TEST(Sfmt19937, FillsArraysWithTheNumbersOfSingleDraws) {
  KroSfmt19937 filling = Seeded(1);
  KroSfmt19937 drawing = Seeded(1);
  for (const uint32_t count : {624, 628, 1248, 10000}) {
    std::vector<uint32_t> numbers(count);
    ASSERT_EQ(kroSfmt19937FillArray32(&filling, numbers.data(), count), 0);
    ASSERT_EQ(numbers, Draw32(drawing, count)) << count;
  }
  for (const uint32_t count : {312, 314, 5000}) {
    std::vector<uint64_t> numbers(count);
    ASSERT_EQ(kroSfmt19937FillArray64(&filling, numbers.data(), count), 0);
    ASSERT_EQ(numbers, Draw64(drawing, count)) << count;
  }
  EXPECT_EQ(Draw32(filling, 1000), Draw32(drawing, 1000));
}

TEST(Sfmt19937, DrawsOf64BitsBeginAtEvenWords) {
  KroSfmt19937 generator = Seeded(1);
  const std::vector<uint32_t> words = Draw32(generator, 626);
  generator = Seeded(1);
  Draw32(generator, 1);
  EXPECT_THAT(Draw64(generator, 2), ElementsAre(words[1], words[2] | uint64_t{words[3]} << 32));
  // The last of the 624 words is also used alone.
  Draw32(generator, 619);
  EXPECT_THAT(Draw64(generator, 2),
              ElementsAre(words[623], words[624] | uint64_t{words[625]} << 32));
}

TEST(Sfmt19937, RefusesWhatItCannotDo) {
  KroSfmt19937 generator = Seeded(1);
  uint32_t words[628];
  uint64_t pairs[314];
  const uint32_t key = 0;
  EXPECT_EQ(kroSfmt19937InitGenRand(nullptr, 1), KRO_SFMT_ERROR_NULL);
  EXPECT_EQ(kroSfmt19937InitByArray(nullptr, &key, 1), KRO_SFMT_ERROR_NULL);
  EXPECT_EQ(kroSfmt19937InitByArray(&generator, nullptr, 0), KRO_SFMT_ERROR_NULL);
  EXPECT_EQ(kroSfmt19937FillArray32(nullptr, words, 624), KRO_SFMT_ERROR_NULL);
  EXPECT_EQ(kroSfmt19937FillArray64(&generator, nullptr, 312), KRO_SFMT_ERROR_NULL);
  for (const uint32_t count : {0, 620, 622, 626}) {
    EXPECT_EQ(kroSfmt19937FillArray32(&generator, words, count), KRO_SFMT_ERROR_FILL) << count;
    EXPECT_EQ(kroSfmt19937FillArray64(&generator, pairs, count / 2), KRO_SFMT_ERROR_FILL) << count;
  }
  Draw32(generator, 1);
  EXPECT_EQ(kroSfmt19937FillArray32(&generator, words, 624), KRO_SFMT_ERROR_FILL);
}

}  // namespace
