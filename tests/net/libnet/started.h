// For tests of what needs the socket layer started.
#pragma once

#include <gtest/gtest.h>

#include "device_fixture.h"
#include "net/libnet/library.h"

// Result codes as they stand in logs.
constexpr uint32_t Code(int32_t result) { return static_cast<uint32_t>(result); }

class StartedTest : public testing::Test {
 protected:
  explicit StartedTest(const std::string& device_conf = {}) : device_(device_conf) {
    EXPECT_EQ(kroNetInit(), 0);
  }

  TestDevice device_;
};
