// For tests that need the socket layer to be started.
#pragma once

#include <gtest/gtest.h>

#include "net/libnet/library.h"
#include "support/code.h"
#include "support/device.h"

class StartedTest : public testing::Test {
 protected:
  explicit StartedTest(const std::string& device_conf = {}) : device_(device_conf) {
    EXPECT_EQ(kroNetInit(), 0);
  }

  TestDevice device_;
};
