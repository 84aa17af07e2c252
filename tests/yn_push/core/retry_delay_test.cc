#include "yn_push/core/retry_delay.h"

#include <gmock/gmock.h>

#include <set>

namespace kro::yn::push {
namespace {

using namespace std::chrono_literals;
using std::chrono::milliseconds;

auto IsSpreadFrom(milliseconds least) {
  return testing::AllOf(testing::Ge(least), testing::Le(least * 3 / 2));
}

TEST(RetryDelay, IsAtLeastTheServersIntervalAndSeldomTwiceTheSame) {
  const std::pair<uint32_t, milliseconds> kCases[] = {
      {0, 1min}, {1, 1s}, {500, 500s}, {7200, 1h}, {UINT32_MAX, 1h}};
  for (const auto& [interval, least] : kCases) {
    std::set<milliseconds> delays;
    for (int i = 0; i < 100; ++i) {
      const milliseconds delay = RetryDelay(interval);
      EXPECT_THAT(delay, IsSpreadFrom(least)) << interval;
      delays.insert(delay);
    }
    EXPECT_GT(delays.size(), 50u) << interval;
  }
}

TEST(ReconnectDelay, GrowsWhileSessionsLastLessThanAMinute) {
  ReconnectDelay delay;
  const auto end_after = [&](std::chrono::seconds time) {
    delay.SetEstablished();
    platform::PassTime(time);
    return delay.Next(true, 0);
  };
  EXPECT_THAT(delay.Next(true, 0), IsSpreadFrom(1s));
  for (const auto least : {2s, 4s, 8s, 16s, 32s, 60s, 60s}) {
    EXPECT_THAT(end_after(50s), IsSpreadFrom(least));
  }
  EXPECT_THAT(end_after(60s), IsSpreadFrom(1s));
  EXPECT_THAT(delay.Next(true, 0), IsSpreadFrom(60s)) << "this attempt has failed";
}

}  // namespace
}  // namespace kro::yn::push
