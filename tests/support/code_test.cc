#include "support/code.h"

#include <gtest/gtest.h>

#include <climits>

#include "base/result.h"
#include "support/child_process.h"

namespace {

// The test starts itself again as a second process, which fails.
TEST(FailureTest, NamesTheResultCodesInItsMessage) {
  if (getenv("FAIL") != nullptr) {
    EXPECT_EQ(base::ErrorCode(0x80431022), -22) << INT_MIN << LLONG_MIN << " 2014-12-31";
    return;
  }
  ChildProcess failing("/proc/self/exe", [] {
    setenv("GTEST_FILTER", "FailureTest.NamesTheResultCodesInItsMessage", 1);
    setenv("FAIL", "1", 1);
  });
  EXPECT_EQ(failing.Wait(), 1);
  EXPECT_EQ(failing.Count("\n-2143088606 is 0x80431022, kNoMemory in http/http_error.h\n"), 1u)
      << failing.output();
  EXPECT_EQ(failing.Count(" is 0x"), 1u) << failing.output();
}

}  // namespace
