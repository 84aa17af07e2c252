#include "net/libnet/resolver/dns_servers.h"

#include <gtest/gtest.h>

#include "net/libnet/started.h"

namespace net {
namespace {

using Servers = std::vector<KroNetInAddr>;

Servers Current() {
  KroNetDnsInfo info;
  const int32_t count = kroNetGetDnsInfo(&info, 0);
  EXPECT_GE(count, 0);
  return {info.servers, info.servers + std::max(count, 0)};
}

void WriteResolvConf(const TestDevice& device, const std::string& text) {
  std::filesystem::create_directories(device.folder() / "root/etc");
  std::ofstream(device.folder() / "root/etc/resolv.conf") << text;
}

using DnsServersTest = StartedTest;

TEST_F(DnsServersTest, TheOverrideHidesTheSystemsServers) {
  EXPECT_EQ(Current(), Servers());
  const KroNetDnsInfo system = {{1, 2}};
  const KroNetDnsInfo own = {{3, 0}};
  const KroNetDnsInfo second_only = {{0, 4}};
  EXPECT_EQ(kroNetSetDnsInfo(&own, 0), 0);
  EXPECT_EQ(kroNetSetDnsInfoToKernel(&system, 0), 0);
  EXPECT_EQ(Current(), Servers({3}));
  EXPECT_EQ(kroNetSetDnsInfo(nullptr, 0), 0);
  EXPECT_EQ(Current(), Servers({1, 2}));

  KroNetDnsInfo info;
  for (int32_t result :
       {kroNetSetDnsInfo(&second_only, 0), kroNetSetDnsInfo(&own, 1), kroNetGetDnsInfo(nullptr, 0),
        kroNetGetDnsInfo(&info, 1), kroNetSetDnsInfoToKernel(nullptr, 0),
        kroNetSetDnsInfoToKernel(&own, 1), kroNetClearDnsCache(&info)}) {
    EXPECT_EQ(Code(result), 0x80410116);
  }
  EXPECT_EQ(Current(), Servers({1, 2}));
  EXPECT_EQ(kroNetSetDnsInfoToKernel(&second_only, 0), 0);
  EXPECT_EQ(Current(), Servers());
}

TEST_F(DnsServersTest, TheFirstNameServerLineCounts) {
  const Servers unchanged = {1, 2};
  const Servers found = {Ipv4(10, 0, 0, 53)};
  const std::pair<std::string, Servers> kCases[] = {
      {"nameserver\t10.0.0.53 # ours\nnameserver 10.0.0.54\n", found},
      {"#nameserver 1.1.1.1\nsearch lab\n\nnameserver \t;\nnameserver\nnameserver 10.0.0.53;",
       found},
      {"nameserver10.0.0.53\n nameserver 10.0.0.53\n", unchanged},
      {std::string(63, '#') + "nameserver 1.1.1.1\n" + std::string(5000, '\n'), unchanged},
      {std::string(5000, '\n') + "nameserver 10.0.0.53\r\n", found},
      {"nameserver ::1\nnameserver 10.0.0.53\n", {}},
      {"nameserver 10.53\n", {}},
  };
  for (const auto& [text, expected] : kCases) {
    const KroNetDnsInfo before = {{1, 2}};
    kroNetSetDnsInfoToKernel(&before, 0);
    WriteResolvConf(device_, text);
    ___kro_net_ctl_set_dns();
    EXPECT_EQ(Current(), expected) << text;
  }
}

TEST_F(DeviceTest, TheStartReadsResolvConf) {
  WriteResolvConf(device_, "nameserver 10.0.0.53\n");
  KroNetDnsInfo info;
  EXPECT_EQ(Code(kroNetGetDnsInfo(&info, 0)), 0x804101c8);
  ASSERT_EQ(kroNetInit(), 0);
  EXPECT_EQ(Current(), Servers({Ipv4(10, 0, 0, 53)}));
}

}  // namespace
}  // namespace net
