#include "ssl/debug.h"
#include "ssl_fixture.h"
#include "support/output.h"

namespace {

constexpr int32_t kPool = 131072;

int32_t KitOf(int32_t context) {
  int32_t id = 0;
  EXPECT_EQ(kroSslGetTlsKitModuleId(context, &id), 0);
  return id;
}

TEST(SslContext, NumbersGoRoundAndKitsAreReused) {
  EXPECT_EQ(kroSslInit(kPool), 1);
  EXPECT_EQ(kroSslInit(kPool), 2);
  EXPECT_EQ(KitOf(1), 0x1000000);
  EXPECT_EQ(KitOf(2), 0x1000001);
  EXPECT_EQ(kroSslTerm(1), 0);
  EXPECT_EQ(kroSslInit(kPool), 3);
  EXPECT_EQ(KitOf(3), 0x1010000);

  EXPECT_EQ(kroSslInit(-1), ErrorCode(0x809517d5));
  for (int32_t number = 4; number <= 128; ++number) EXPECT_EQ(kroSslInit(kPool), number);
  EXPECT_EQ(kroSslInit(kPool), 1);
  EXPECT_EQ(kroSslInit(kPool), ErrorCode(0x8095f008));
  EXPECT_EQ(kroSslTerm(1), 0);
  EXPECT_EQ(kroSslInit(kPool), ErrorCode(0x8095f008)) << "the last one given out is never the next";
}

TEST(SslContext, ChecksContextThenArgumentsThenId) {
  ASSERT_EQ(kroSslInit(kPool), 1);
  const int32_t id = kroSslCreateSslConnection(1, 5, "host");
  ASSERT_EQ(id, 0x40010001);
  int32_t number;
  uint32_t bits;
  const std::pair<int32_t, uint32_t> calls[] = {
      {kroSslTerm(0), 0x8095f006},
      {kroSslTerm(2), 0x8095f001},
      {kroSslGetMemoryPoolStats(129, nullptr), 0x8095f006},
      {kroSslGetMemoryPoolStats(2, nullptr), 0x8095f001},
      {kroSslGetMemoryPoolStats(1, nullptr), 0x8095f007},
      {kroSslGetTlsKitModuleId(1, nullptr), 0x8095f007},
      {kroSslCreateSslConnection(1, 5, nullptr), 0x8095f007},
      {kroSslConnect(0x40000001), 0x8095f006},
      {kroSslConnect(0x40020001), 0x8095f001},
      {kroSslConnect(0x30010001), 0x8095f006},
      {kroSslEnableOption(id + 1, 0x100), 0x8095f007},
      {kroSslEnableOption(id + 1, 0x3f), 0x8095f006},
      {kroSslDisableOption(id, 0x400), 0x8095f007},
      {kroSslEnableOptionInternal(id, 0xd3f), 0},
      {kroSslDisableOptionInternalInsecure(id, 0xd3f), 0},
      {kroSslDisableOptionInternal(id, 0x200), 0x8095f007},
      {kroSslGetSslError(id, &number, nullptr), 0x8095f007},
      {kroSslGetSslError(id, nullptr, &bits), 0x8095f007},
      {kroSslSend(id, nullptr, 1), 0x8095f007},
      {kroSslRecv(id, &number, -1), 0x8095f007},
      {kroSslSend(id, "x", 1), 0x80951d00},
      {kroSslRecv(id, &number, 1), 0x80951d00},
      {kroSslClose(id), 0},
      {kroSslSetSslVersion(id, 5), 0},
      {kroSslConnect(id), 0x8095f007},
      {kroSslGlobalInit(), 1},
      {kroSslGlobalTerm(), 0},
      {kroSslInit(kPool), 0x8095f001},
      {kroSslTerm(1), 0},
      {kroSslClose(id), 0x8095f001},
  };
  for (const auto& call : calls) {
    EXPECT_EQ(call.first, ErrorCode(call.second)) << "row " << &call - calls;
  }
}

TEST_F(SslTest, SerialsGoRoundAndLeaveOutThoseInUse) {
  const int32_t kept = kroSslCreateSslConnection(context_, 5, "host");
  for (int32_t serial = 2; serial <= 0xffff; ++serial) {
    ASSERT_EQ(kroSslCreateSslConnection(context_, 5, "host"), 0x40010000 | serial);
    kroSslDeleteSslConnection(0x40010000 | serial);
  }
  EXPECT_EQ(kroSslCreateSslConnection(context_, 5, "host"), kept + 1);
}

TEST_F(SslTest, AFullPoolRefusesAndLosesNothing) {
  const int32_t before = PoolInUse();
  std::vector<int32_t> ids;
  // Names of decreasing length, so that each of a connection's allocations is the one that fails.
  for (size_t length = 20'000; length > 0; length -= 8) {
    const int32_t used = PoolInUse();
    const int32_t id = kroSslCreateSslConnection(context_, 5, std::string(length, 'x').c_str());
    if (id > 0) {
      ids.push_back(id);
    } else {
      ASSERT_EQ(id, ErrorCode(0x809517d5));
      ASSERT_EQ(PoolInUse(), used);
    }
  }
  EXPECT_THAT(ids.size(), testing::AllOf(testing::Gt(5), testing::Lt(16)));
  KroSslCaList list;
  EXPECT_EQ(kroSslGetCaList(context_, &list), ErrorCode(0x809517d5));
  KroSslCaCerts certs;
  EXPECT_EQ(kroSslGetCaCerts(context_, &certs), ErrorCode(0x809517d5));

  const int32_t most = PoolInUse();
  for (const int32_t id : ids) kroSslDeleteSslConnection(id);
  KroSslMemoryPoolStats stats;
  ASSERT_EQ(kroSslGetMemoryPoolStats(context_, &stats), 0);
  EXPECT_EQ(stats.inUse, before);
  EXPECT_GE(stats.peakFootprint, most);
}

TEST_F(SslTest, PrintsItsConnections) {
  kroSslConnect(kroSslCreateSslConnection(context_, 12345, "host"));
  kroSslCreateSslConnection(context_, 12345, "host");
  const std::string printed = CapturedOutput([&] { _kroSslDbgPrintCtxStat(); });
  EXPECT_EQ(printed,
            "--- libssl ctx/connection status ---\n"
            "[SSL ctxId 0x1] tlskitModuleId = 0x1000000\n"
            " (connId=0x40010002)  isTlsKitConnValid = false \n"
            " (connId=0x40010001)  isTlsKitConnValid = true tlsKitConn = 0x1\n");
}

}  // namespace
