#include "net/libnet/resolver/patience.h"

#include <gtest/gtest.h>

namespace net::dns {
namespace {

TEST(Patience, OfTheArguments) {
  const struct {
    int32_t timeout, retries, first_timeout, last_round;
  } kCases[] = {
      {0, 0, 2'000'000, 3},         {1'000'000, 5, 2'000'000, 4}, {1'500'000, 1, 2'000'000, 1},
      {1'999'999, 2, 2'000'000, 1}, {2'000'000, 0, 2'000'000, 4}, {3'000'000, 2, 3'000'000, 2},
  };
  for (const auto& expected : kCases) {
    const Patience patience = Patience::Of(expected.timeout, expected.retries).value();
    EXPECT_EQ(patience.first_timeout, expected.first_timeout) << expected.timeout;
    EXPECT_EQ(patience.last_round, expected.last_round) << expected.timeout;
  }
  EXPECT_FALSE(Patience::Of(999'999, 0));
  EXPECT_FALSE(Patience::Of(-1, 0));
  EXPECT_FALSE(Patience::Of(0, -1));
}

TEST(Patience, TheTimeOutDoublesUpToALimit) {
  const Patience patience = {2'000'000, 100};
  EXPECT_EQ(patience.Timeout(0, 2), 2'000'000);
  EXPECT_EQ(patience.Timeout(1, 2), 2'000'000);
  EXPECT_EQ(patience.Timeout(2, 2), 4'000'000);
  EXPECT_EQ(patience.Timeout(10, 1), 2'048'000'000);
  EXPECT_EQ(patience.Timeout(11, 2), 2'048'000'000);
  for (int64_t round : {11, 31, 32, 64, INT32_MAX}) {
    EXPECT_EQ(patience.Timeout(round, 1), INT32_MAX) << round;
    EXPECT_EQ((Patience{INT32_MAX, 1}.Timeout(round, 2)), INT32_MAX) << round;
  }
}

}  // namespace
}  // namespace net::dns
