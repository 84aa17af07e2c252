/*
 * Checks the settings and figures that the kernel keeps for the network. Bandwidth records are
 * stored through the kroNetBandwidthControl functions and read back through kroNetControl, which
 * takes either a name index or a kernel index. The statistics are compared before and after an
 * allocation from the main pool.
 */
#include "net/libnet/info/control.h"

#include "net/libnet/info/bandwidth.h"
#include "net/libnet/info/own_network_fixture.h"
#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"

namespace {

using NetworkControl = OwnNetworkTest;

TEST_F(NetworkControl, NamesAnInterfaceByEitherIndex) {
  // The first number is for sending and the second for receiving, so read must find 200 here.
  const KroNetBandwidthParam wired = {100, 200, {}};
  const KroNetBandwidthParam by_default = {1, 2, {}};
  ASSERT_EQ(kroNetBandwidthControlSetIfParam(KRO_NET_IF_ETH0, &wired, 0), 0);
  ASSERT_EQ(kroNetBandwidthControlSetDefaultParam(&by_default, 0), 0);

  // Returns the stored number for receiving, or the error.
  const auto read = [](int32_t interface, int32_t kernel_index) {
    KroNetBandwidthParam record = {};
    const int32_t result = kroNetControl(interface, kernel_index, platform::kGetInterfaceBandwidth,
                                         &record, sizeof record);
    // A record and an error come back as one number. They can't be confused, since errors have the
    // highest bit set.
    return Code(result < 0 ? result : record.receive);
  };
  const int32_t eth0 = kroNetGetNameToIndex(KRO_NET_IF_ETH0);
  EXPECT_EQ(read(KRO_NET_IF_ETH0, 0), 200);
  // With -1 as the name index, the kernel index decides.
  EXPECT_EQ(read(-1, eth0), 200);
  // An interface without a record of its own gives 0, not the 2 of the default record.
  EXPECT_EQ(read(KRO_NET_IF_WLAN0, 0), 0);
  // Both indexes are refused together, even though they name the same interface.
  EXPECT_EQ(read(KRO_NET_IF_ETH0, eth0), 0x80410116);
  EXPECT_EQ(read(-1, -1), 0x80410116);
  EXPECT_EQ(read(KRO_NET_IF_ETH1, 0), 0x804101a4);
  EXPECT_EQ(read(-2, 0), 0x804101a4);
  EXPECT_EQ(Code(kroNetControl(KRO_NET_IF_ETH0, 0, 12345, nullptr, 0)), 0x8041012d);

  KroNetBandwidthParam record = {};
  EXPECT_EQ(kroNetBandwidthControlGetDefaultParam(&record, 0), 0);
  EXPECT_EQ(record.send, 1);
  EXPECT_EQ(Code(kroNetBandwidthControlGetDefaultParam(&record, 1)), 0x80410116);
  EXPECT_EQ(Code(kroNetBandwidthControlSetDefaultParam(nullptr, 0)), 0x80410116);
  // -1 must not reach the default record, which the kernel keeps under that index.
  for (const int32_t absent : {2, -1}) {
    EXPECT_EQ(Code(kroNetBandwidthControlSetIfParam(absent, &wired, 0)), 0x80410116);
  }
}

TEST_F(NetworkControl, StatisticsFollowTheMainPool) {
  KroNetStatisticsInfo before, after;
  ASSERT_EQ(kroNetGetStatisticsInfo(&before, 0), 0);
  // The memory is back before the second look, so only the lowest level can still tell of it.
  kroNetMemoryFree(kroNetMemoryAllocate(10000, 0));
  ASSERT_EQ(kroNetGetStatisticsInfo(&after, 0), 0);
  EXPECT_EQ(after.libnetFreeSize, before.libnetFreeSize);
  // The tolerance leaves room for what the pool itself adds to an allocation.
  EXPECT_NEAR(after.libnetFreeMin, before.libnetFreeSize - 10000, 16);
  EXPECT_GE(after.kernelFreeSize, after.kernelFreeMin);
  EXPECT_GT(after.kernelFreeMin, 0);
}

}  // namespace
