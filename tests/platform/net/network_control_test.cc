#include "platform/net/network_control.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cstdint>
#include <cstring>

namespace platform {
namespace {

using testing::Each;
using testing::ElementsAre;

template <typename Record>
int32_t Control(uint32_t command, Record* record, int32_t interface_index = -1) {
  return NetworkControl(interface_index, command,
                        {reinterpret_cast<uint8_t*>(record), sizeof *record});
}

TEST(NetworkControl, RefusesOtherCommandsAndSizes) {
  std::array<uint32_t, 10> record = {};
  EXPECT_EQ(Control(3, &record), -kNotSupported);
  EXPECT_EQ(NetworkControl(-1, kGetDnsServers, {}), -kInvalid);
}

TEST(NetworkControl, TellsOnceThatTheDnsServersHaveChanged) {
  std::array<uint32_t, 10> record = {1, 2};
  const auto read = [&record] {
    record.fill(0xffffffff);
    EXPECT_EQ(Control(kGetDnsServers, &record), 0);
    return record;
  };
  EXPECT_THAT(read(), Each(0u));
  record = {1, 2};
  EXPECT_EQ(Control(kSetDnsServers, &record), 0);
  EXPECT_THAT(read(), ElementsAre(1, 2, 1, 0, 0, 0, 0, 0, 0, 0));
  EXPECT_EQ(read()[2], 0u);
  EXPECT_EQ(Control(kSetDnsServers, &record), 0);
  EXPECT_EQ(read()[2], 0u) << "they are the same";
}

TEST(NetworkControl, KeepsBandwidthRecords) {
  std::array<uint32_t, 40> policy = {7, 0x100, 3, 1};
  policy[36] = 1234;
  EXPECT_EQ(Control(kSetPolicy, &policy), 0);
  std::array<uint32_t, 40> other = {0, 0, 3};
  EXPECT_EQ(Control(kGetPolicy, &other), 0);
  EXPECT_EQ(other[3], 0u) << "another process's";
  other[36] = 1234;
  EXPECT_EQ(Control(kGetPolicy, &other), 0);
  EXPECT_EQ(other, policy);
  other[2] = 20;
  EXPECT_EQ(Control(kGetPolicy, &other), -kInvalid);
  EXPECT_EQ(Control(kSetPolicy, &other), -kInvalid);

  std::array<uint32_t, 8> bandwidth = {100, 200};
  EXPECT_EQ(Control(kSetInterfaceBandwidth, &bandwidth, 2), 0);
  EXPECT_EQ(Control(kGetDefaultBandwidth, &bandwidth), 0);
  EXPECT_EQ(bandwidth[0], 0u);
  EXPECT_EQ(Control(kGetInterfaceBandwidth, &bandwidth, 2), 0);
  EXPECT_EQ(bandwidth[1], 200u);
}

}  // namespace
}  // namespace platform
