// Tests what all three web services have in common.

#include "abstract_storage/web/http_transaction.h"
#include "abstract_storage/web_fixture.h"
#include "net/libnet/library.h"
#include "net/libnet/pool.h"

namespace AbstractStorage {
namespace {

// Returns how many more network pools the process can have.
size_t FreePools() {
  kroNetInit();
  std::vector<int32_t> pools;
  for (int32_t pool; (pool = kroNetPoolCreate("test", 0x4000, 0)) >= 0;) pools.push_back(pool);
  for (const int32_t pool : pools) kroNetPoolDestroy(pool);
  return pools.size();
}

TEST_F(WebTest, WhatCannotGoOutMakesNoRequest) {
  const struct {
    const char* storage;
    Field field;
    uint32_t code;
  } cases[] = {
      {"facebook:", {"content_type", "image/png"}, 0x809e0005},
      {"facebook:", {"filesize", 0x80000000}, 0x809e0203},
      {"facebook:", {"filesize", 0x80000000 - 214}, 0x809e0203},
      {"twitter:", {"filesize", 0x80000000 - 271}, 0x809e0203},
      {"twitter:", {"filesize", 0x80000000}, 0x809e0203},
      {"twitter:", {"filesize", -1}, 0x809e0203},
      {"youtube:", {"filesize", 0x100000000}, 0x809e0203},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(&each - cases);
    EXPECT_EQ(Code(NewUpload(each.storage)->Open(0x601, 0)), 0x809e0203);
    const auto content = NewUpload(each.storage, {each.field});
    EXPECT_EQ(Code(content->Open(0x201, 0)), each.code);
    EXPECT_EQ(Code(Write(*content, kPhoto)), 0x809e0202);
    EXPECT_EQ(Code(content->Close()), 0x809e0202);
  }
  EXPECT_EQ(services_.connections(), 0);
}

TEST_F(StorageTest, WithoutItsHostAServiceFails) {
  std::shared_ptr<Item> item;
  EXPECT_EQ(Code(StorageOf("facebook:")->GetItem("facebook:/me/", item)), 0x809e0202);
}

TEST_F(WebTest, NoUploadKeepsItsContextsWhenItFailsOrIsDropped) {
  const size_t pools = FreePools();
  ASSERT_GE(pools, 20u);
  for (const std::string name : {"facebook:", "twitter:", "youtube:"}) {
    SCOPED_TRACE(name);
    auto content = NewUpload(name);
    const auto open = [&] {
      if (name == "youtube:") AnswerWithLocation();
      return content->Open(0x201, 0);
    };
    ASSERT_EQ(open(), 0);
    ASSERT_EQ(open(), 0);
    EXPECT_EQ(FreePools(), pools - 1);
    int32_t result = Write(*content, kPhoto);
    EXPECT_LT(result < 0 ? result : content->Close(), 0) << "the server gives no answer";
    EXPECT_EQ(FreePools(), pools);
    ASSERT_EQ(open(), 0);
    EXPECT_EQ(Write(*content, "01234"), 0);
    content.reset();
    EXPECT_EQ(FreePools(), pools);
  }
  const auto video = NewUpload("youtube:");
  services_.Answer(200, "no location");
  EXPECT_EQ(video->Open(0x201, 0), -1);
  EXPECT_EQ(FreePools(), pools);
  EXPECT_TRUE(Eventually([&] { return services_.AllClosed(); }));
}

class OutOfMemoryTest : public WebTest, public testing::WithParamInterface<const char*> {};

TEST_P(OutOfMemoryTest, AnUploadEndsWithACodeAndKeepsNothing) {
  const size_t pools = FreePools();
  const Metadata photo = Photo();
  for (int i = 0; i < 200; ++i) {
    services_.Answer(200, R"({"id":"1"})", "Location: https://" + services_.Host() + "/\r\n");
  }
  const int allocations = RunOutOfMemory(
      [&] {
        const int allowed = memory_.left.exchange(INT_MAX);
        const auto content = NewUpload(GetParam());
        memory_.left = allowed;
        int32_t result = content->SetMetadata(photo);
        if (result == 0) result = Upload(*content);
        EXPECT_EQ(FreePools(), pools);
        return result;
      },
      // Only the video service's answer has to be read.
      {0x809e0202, 0x80848102, std::string_view(GetParam()) == "youtube:" ? 0x809e0006 : 0});
  EXPECT_GT(allocations, 20);
}

INSTANTIATE_TEST_SUITE_P(Web, OutOfMemoryTest,
                         testing::Values("facebook:", "twitter:", "youtube:"));

TEST_F(WebTest, NoCredentialFollowsARedirectAwayFromHttps) {
  ScriptedServer plain{Response(200, R"({"id":"1"})"), Response(200, R"({"id":"1"})")};
  services_.Answer(302, "", "Location: " + plain.Url() + "\r\n");
  std::shared_ptr<Item> item;
  EXPECT_EQ(Code(StorageOf("facebook:")->GetItem("facebook:/me/", item)), 0x809e0202);
  services_.Answer(302, "", "Location: " + plain.Url() + "\r\n");
  EXPECT_LT(Upload(*NewUpload("twitter:", {{"filesize", 0}}), ""), 0);
  EXPECT_EQ(services_.requests().size(), 2u);
  EXPECT_EQ(plain.connections(), 0);
}

TEST_F(WebTest, WhoeverHasTheTokenStopsAllRequestsOfTheScope) {
  std::stop_source source;
  std::shared_ptr<Item> item;
  {
    const StopScope scope(source.get_token());
    services_.KeepSilent();
    const std::jthread stopper([&] {
      Eventually([&] { return !services_.requests().empty(); });
      source.request_stop();
    });
    EXPECT_EQ(Code(StorageOf("facebook:")->GetItem("facebook:/me/", item)), 0x809e0202);
    EXPECT_EQ(Code(NewUpload("twitter:")->Open(0x201, 0)), 0x80431080);
    EXPECT_EQ(services_.connections(), 1);
  }
  services_.Answer(200, R"({"id":"1"})");
  EXPECT_EQ(StorageOf("facebook:")->GetItem("facebook:/me/", item), 0);
}

TEST_F(WebTest, ATransactionRefusesWhatIsOutOfTurnAndReadsText) {
  HttpTransaction transaction;
  EXPECT_EQ(transaction.Term(), 0);
  EXPECT_THAT(CapturedOutput([&] { transaction.SendData(nullptr, 0); }), HasSubstr(" NOINIT\n"));
  ASSERT_EQ(transaction.Init(), 0);
  EXPECT_EQ(transaction.Init(), -1);
  services_.Answer(404, std::string("ab\0cd", 5));
  ASSERT_EQ(
      transaction.SendHttpRequest(Join("https://", services_.Host()), KRO_HTTP_METHOD_GET, {}, 0),
      0);
  ASSERT_EQ(transaction.SendData(nullptr, 0), 0);
  HttpResponse response = {.headers = "", .body = "old"};
  EXPECT_EQ(transaction.ReceiveResponse(response), 0);
  EXPECT_EQ(response.status, 404);
  EXPECT_EQ(response.body, "ab");
}

}  // namespace
}  // namespace AbstractStorage
