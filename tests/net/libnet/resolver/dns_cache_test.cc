#include "net/libnet/resolver/dns_cache.h"

#include <gtest/gtest.h>

#include "dns_bytes.h"
#include "net/libnet/pool.h"

namespace net::dns {
namespace {

using namespace dns_bytes;

constexpr KroNetInAddr kServer = Ipv4(10, 0, 0, 1);
constexpr int64_t kStored = 5'000'000'000;

class DnsCacheTest : public testing::Test {
 protected:
  static Question About(const std::string& host, uint16_t id = 1) {
    return {*Name::OfHost(host), RecordType::kAddress, id};
  }

  static std::string ReplyOf(size_t size, const std::string& host) {
    std::string reply = Message(1, kReply, Asking(host), {Address(4, 60)});
    reply.resize(size);
    return reply;
  }

  void Store(const std::string& host, const std::string& reply) {
    cache_.Store(kServer, About(host), kStored, Bytes(reply));
  }

  std::string Fetch(const Question& question, int64_t age = 0, size_t room = 5000,
                    KroNetInAddr server = kServer) {
    std::vector<uint8_t> buffer(room);
    return Text(cache_.Fetch(server, question, kStored + age, buffer));
  }

  bool Has(const std::string& host, int64_t age = 0) { return !Fetch(About(host), age).empty(); }

  alignas(8) std::byte arena_[8192];
  Pool pool_{arena_, "cache"};
  Cache cache_{&pool_};
};

TEST_F(DnsCacheTest, KnowsAReplyByServerAndQuestion) {
  const std::string reply = Message(7, kReply, Asking("a"), {Address(4, 60)});
  Store("a", Message(1, kReply + kTruncated, Asking("a"), {Address(4, 60)}));
  Store("a", Message(1, kReply, Asking("a"), {Address(5, 60)}));
  EXPECT_EQ(Fetch(About("a", 7), 0, reply.size() - 1), "");
  EXPECT_EQ(Fetch(About("a", 7), 0, reply.size()), reply);
  EXPECT_EQ(Fetch(About("a"), 0, 5000, Ipv4(10, 0, 0, 2)), "");
  EXPECT_EQ(Fetch({*Name::OfHost("a"), RecordType::kHostName, 1}), "");
  EXPECT_FALSE(Has("b"));
}

TEST_F(DnsCacheTest, AReplyLivesAsLongAsItsShortestRecord) {
  Store("a", Message(1, kReply, Asking("a"), {Address(4, 0x7fffffff)}, {Address(5, 30)}));
  EXPECT_TRUE(Has("a", 29'000'000));
  EXPECT_FALSE(Has("a", 29'000'001));
  EXPECT_FALSE(Has("a")) << "it was dropped";

  Store("years", Message(1, kReply, Asking("years"), {Address(4, 0x7fffffff)}));
  EXPECT_TRUE(Has("years", 3'599'000'000));
  EXPECT_FALSE(Has("years", 3'599'000'001));
  Store("negative", Message(1, kReply, Asking("negative"), {Address(4, 0x80000000)}));
  EXPECT_FALSE(Has("negative"));

  Store("options", Message(1, kReply, Asking("options"), {Address(4, 60)}, {kOptionsRecord}));
  EXPECT_FALSE(Has("options"));
  Store("cut", Message(1, kReply, Asking("cut"), {Address(4, 60), Address(5, 60).substr(0, 13)}));
  EXPECT_FALSE(Has("cut"));
  EXPECT_EQ(pool_.usage().used_bytes, 0);
}

TEST_F(DnsCacheTest, TheLeastRecentlyUsedMakesRoom) {
  for (const char* host : {"a", "b", "c"}) Store(host, ReplyOf(1000, host));
  EXPECT_TRUE(Has("a"));
  Store("d", ReplyOf(1000, "d"));
  EXPECT_FALSE(Has("b"));
  EXPECT_TRUE(Has("a") && Has("c") && Has("d"));

  Store("huge", ReplyOf(4016, "huge"));
  EXPECT_FALSE(Has("huge"));
  Store("large", ReplyOf(4015, "large"));
  EXPECT_TRUE(Has("large"));
  EXPECT_FALSE(Has("d"));

  cache_.Clear();
  EXPECT_EQ(pool_.usage().used_bytes, 0);
  for (const char* host : {"a", "b", "c"}) Store(host, ReplyOf(1000, host));
  EXPECT_TRUE(Has("a")) << "the whole budget is back";
}

TEST_F(DnsCacheTest, DoesWithoutMemory) {
  const int32_t all = pool_.usage().free_bytes;
  int stored = 0;
  for (int32_t left = 32; left < 400; left += 8) {
    void* const others = pool_.Allocate(all - left);
    ASSERT_NE(others, nullptr);
    const int32_t used_by_others = pool_.usage().used_bytes;
    Store("a", ReplyOf(100, "a"));
    stored += Has("a");
    EXPECT_EQ(pool_.usage().used_bytes > used_by_others, Has("a")) << left;
    cache_.Clear();
    pool_.Free(others);
  }
  EXPECT_GT(stored, 0);
  EXPECT_LT(stored, 40);
}

// After an outage, all servers may need longer for a handshake than the usual limit allows.
TEST_F(DnsCacheTest, AHandshakeGetsMoreTimeIfAnAddressHasFailed) {
  HostAddresses addresses(Ipv4(1, 2, 3, 1));
  addresses.Add(Ipv4(1, 2, 3, 2));
  addresses.Add(Ipv4(1, 2, 3, 3));
  const auto lasts = [&](std::chrono::seconds time) {
    const platform::WaitLimit limit = addresses.LimitHandshake();
    return platform::WaitLimit::Current() > platform::WaitLimit::Clock::now() + time;
  };
  cache_.Sort(addresses, kStored);
  EXPECT_FALSE(lasts(std::chrono::seconds(15)));
  const HostAddresses sorted = addresses;
  addresses.GoToNext();
  EXPECT_TRUE(lasts(std::chrono::seconds(30)));
  addresses = sorted;
  cache_.Rate({Ipv4(1, 2, 3, 2)}, Rating::kUseless, kStored);
  cache_.Sort(addresses, kStored);
  EXPECT_TRUE(lasts(std::chrono::seconds(30)));
}

}  // namespace
}  // namespace net::dns
