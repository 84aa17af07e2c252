#include "net/dhcp/message.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "net/dhcp/datagrams.h"
#include "net/dhcp/lease.h"

namespace net::dhcp {
namespace {

using testing::ElementsAre;
using testing::FieldsAre;
using testing::Optional;

Message Read(const std::string& options) {
  return ReadMessage(Datagram({}, "350105" + options)).value();
}

TEST(MessageTest, OfOddOptionsOnlyTheSoundOnesCount) {
  const std::pair<std::string, KroNetInAddr> kNetmasks[] = {
      {"0000 0104ff000000", Ipv4(255, 0, 0, 0)},
      {"0104ff000000 0104ffff0000", Ipv4(255, 255, 0, 0)},
      {"0104ff000000 0103ffff00 0105ffffff0000", Ipv4(255, 0, 0, 0)},
      {"2b06 0104ff000000", 0},
      {"ff 0104ff000000", 0},
      {"0104ff0000", 0},
      {"01", 0},
      {"0104ff000000 03ff0104ffff0000", Ipv4(255, 0, 0, 0)},
  };
  for (const auto& [options, netmask] : kNetmasks) {
    EXPECT_EQ(Read(options).settings.netmask, netmask) << options;
  }
  EXPECT_EQ(Read("03080101010102020202").settings.router, Ipv4(1, 1, 1, 1));
  EXPECT_THAT(Read("060701010101020202").settings.dns_servers, ElementsAre(Ipv4(1, 1, 1, 1), 0));
  EXPECT_FALSE(Read("3d07 00 020000000001").client_id);
  EXPECT_FALSE(Read("3603010101").server_id);
}

TEST(MessageTest, WhatIsNoDhcpMessageIsRefused) {
  const Bytes shortest = Datagram({}, "350101ff");
  EXPECT_TRUE(ReadMessage(shortest));
  // Hardware type and length, the cookie, and code and length of the type's option.
  for (const size_t at : {1, 2, 236, 239, 240, 241}) {
    Bytes changed = shortest;
    ++changed[at];
    EXPECT_FALSE(ReadMessage(changed)) << at;
  }
}

// Each copy is a block of its exact size, so the address sanitizer sees a read past its end.
TEST(MessageTest, DamagedDatagramsAreReadWithinTheirBytes) {
  const Bytes whole = Datagram({},
                               "350105 36040a070001 0104ffffff00 03040a070001 06080101010102020202"
                               "330400000078 3a040000003c 3b0400000069 32040a070032 370401030f06"
                               "3d0701020000000001 ff");
  std::mt19937 random(1);
  const std::vector<Bytes> damaged = Damaged(whole, 10'000, random);
  for (size_t i = 0; i < damaged.size(); ++i) {
    const Bytes exact = damaged[i];
    const std::optional<Message> message = ReadMessage(exact);
    if (i >= whole.size()) continue;
    ASSERT_EQ(message.has_value(), i >= 244) << i;
    EXPECT_EQ(message && message->server_id, i >= 249) << i;
  }
}

TEST(LeaseTest, TimesThatAreMissingOrOutOfOrderArePartsOfTheLease) {
  constexpr uint32_t kEver = 0xffffffff;
  const struct {
    LeaseTimes told;
    uint32_t t1, t2;
  } kCases[] = {
      {{3600, 0, 0}, 1800, 3150},
      {{3600, 4000, 0}, 1800, 3150},
      {{3600, 100, 200}, 100, 200},
      {{3600, 200, 200}, 200, 2750},
      {{3600, 3600, 3600}, 1800, 3150},
      {{3600, kEver, kEver}, kEver, kEver},
      {{kEver, 0, 0}, kEver / 2, 0xdffffffc},
      {{4, 0, 0}, 2, 3},
  };
  for (const auto& [told, t1, t2] : kCases) {
    EXPECT_THAT(set_leasetimes(told), Optional(FieldsAre(told.end, t1, t2)));
  }
  for (const LeaseTimes told : {LeaseTimes{0, kEver, kEver}, {1, 0, kEver}, {3, 0, 0}}) {
    EXPECT_FALSE(set_leasetimes(told)) << told.end;
  }
}

}  // namespace
}  // namespace net::dhcp
