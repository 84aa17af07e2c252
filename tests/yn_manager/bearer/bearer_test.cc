// Tests of requests on behalf of a user, with the whole account manager.

#include <future>

#include "http/client/web_contexts.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/running_manager.h"
#include "support/web_services.h"
#include "yn/auth/answers.h"
#include "yn/ynext/test_allocator.h"
#include "yn_manager/bearer/yn_http.h"

namespace {

using namespace kro::yn;
using std::string;

const string kToken(36, 't');

class BearerTest : public testing::Test {
 protected:
  BearerTest() {
    MakeSignedInDevice(device_, {{81985529216486895, "Alice_01", "m-0001", string(36, 'r')}});
    manager_.emplace();
    EXPECT_EQ(contexts_.Open("Test", {0x4000, 0x30000, 0xc000}), 0);
    EXPECT_EQ(client_.Init(contexts_.http()), 0);
    handle_.Init();
  }

  std::unique_ptr<YnHttpTrans> NewRequest(const char* user = "Alice_01") {
    std::unique_ptr<YnHttpTrans> request(new (allocator_) YnHttpTrans(&client_, OnlineId(user)));
    const string url = "https://" + server_.Host() + "/resource";
    EXPECT_EQ(request->Init(client_.GetTemplate(), KRO_HTTP_METHOD_GET, url.c_str(), 0), 0);
    return request;
  }

  ScriptedServer list_server_{
      Response(200, R"(<update_data_list><region id="eu"><system_vog version="01.000.000">)"
                    R"(<update_data><image size="1">http://h/p</image></update_data></system_vog>)"
                    R"(</region></update_data_list>)")};
  WebServices server_;
  TestDevice device_{"auth_host = " + server_.Host() + "\nuser_info_host = " + server_.Host() +
                     "\nupdate_list_host = " + list_server_.host() +
                     "\nservice_domain = online.test\ncoprocessor_client_secret = ProductionSecret"
                     "\naccount_file_key = 000102030405060708090a0b0c0d0e0f\n"};
  std::optional<RunningManager> manager_;
  http::WebContexts contexts_;
  TestAllocator allocator_;
  YnHttpClient client_{&allocator_};
  Handle handle_;
};

TEST_F(BearerTest, EveryRequestCarriesTheTokenAndGivesItsManagerRequestBack) {
  server_.Answer(200, TokenAnswer(kToken));
  server_.Answer(200, kUserAnswer);
  server_.Answer(204);
  const auto request = NewRequest();
  // This is more often than the manager has request ids.
  for (int round = 0; round < 70; ++round) ASSERT_EQ(request->SetRequestAccessToken(&handle_), 0);
  EXPECT_EQ(request->SendRequest(&handle_, nullptr, 0), 0);
  EXPECT_EQ(request->GetResultCode(&handle_), 0);
  ASSERT_EQ(server_.requests().size(), 3u);
  const string head = server_.requests().back().head;
  EXPECT_THAT(head, testing::HasSubstr("\r\nAuthorization: Bearer " + kToken + "\r\n"));
  EXPECT_EQ(head.find("Bearer"), head.rfind("Bearer"));

  EXPECT_EQ(Code(NewRequest("Nobody")->SetRequestAccessToken(&handle_)), 0x80550007);
}

TEST_F(BearerTest, ACancellationEndsTheFetchWithItsOwnCode) {
  server_.KeepSilent();
  const auto request = NewRequest();
  auto result =
      std::async(std::launch::async, [&] { return request->SetRequestAccessToken(&handle_); });
  ASSERT_TRUE(Eventually([&] { return server_.requests().size() == 1; }));
  handle_.Cancel(base::ErrorCode(0x8055a010));
  EXPECT_EQ(Code(result.get()), 0x8055a010);
  EXPECT_EQ(Code(request->SetRequestAccessToken(&handle_)), 0x8055a010);
  EXPECT_EQ(server_.connections(), 1);
}

TEST_F(BearerTest, OnlyASuccessfulStatusIsNoRefusal) {
  // Otherwise the HTTP library would follow the 302, which leads nowhere, and fail.
  kroHttpSetAutoRedirect(client_.GetTemplate().GetId(), 0);
  const string late_code = R"({"pad":")" + string(4095, 'x') + R"(","error":{"code":1}})";
  const struct {
    int status;
    string body;
    uint32_t result;
  } cases[] = {
      {400, R"({"error":{"code":2105,"message":"x"}})", 0x82000839},
      {400, R"({"error":{"message":"Invalid, {token}","code":2105}})", 0x82000839},
      {400, R"({"error":{"code":12582912}})", 0x82ffffff},
      {404, R"({"error":{"code":"2105"}})", 0x82f00194},
      {302, "", 0x82f0012e},
      {500, late_code, 0x82f001f4},
      {299, R"({"error":{"code":1}})", 0},
  };
  for (const auto& [status, body, result] : cases) {
    server_.Answer(status, body);
    const auto request = NewRequest();
    ASSERT_EQ(request->SendRequest(&handle_, nullptr, 0), 0);
    EXPECT_EQ(Code(request->GetResultCode(&handle_)), result) << status;
    uint32_t unread = 0;
    EXPECT_EQ(request->RecvResponse(&handle_, nullptr, 0, &unread), 0);
    EXPECT_EQ(unread, body.size() - (result == 0 ? 0 : std::min<size_t>(body.size(), 4095)));
  }
}

TEST_F(BearerTest, AUserIsOneOfTheRegistered) {
  User user;
  EXPECT_EQ(Code(User::GetUser(-1, &user)), 0x80559e2a);
  EXPECT_EQ(Code(User::GetUser(kFirstUserId + 9, &user)), 0x80559e2a);
  ASSERT_EQ(User::GetUser(kFirstUserId, &user), 0);
  uint64_t account_id;
  EXPECT_EQ(user.GetAccountId(&account_id), 0);
  EXPECT_EQ(account_id, 81985529216486895u);
  YnOnlineId id;
  EXPECT_EQ(YnOnlineId::GetYnOnlineId(user, &id), 0);
  EXPECT_TRUE(OnlineId("Alice_01") == id);
}

TEST(BearerHeaderTest, FitsWithItsNulOrIsRefused) {
  const YnAccessToken token(KroYnAccessToken{"abc", 0});
  char text[11];
  EXPECT_EQ(YnHttpTrans::BuildAuthorizationHeader(token, text, 11), 0);
  EXPECT_STREQ(text, "Bearer abc");
  EXPECT_EQ(Code(YnHttpTrans::BuildAuthorizationHeader(token, text, 10)), 0x80559e0d);
}

TEST(IdsTest, ARefusedTextChangesNothing) {
  YnOnlineId online_id;
  EXPECT_EQ(online_id.SetYnOnlineIdStr("0123456789abcdef"), 0);
  EXPECT_EQ(Code(online_id.SetYnOnlineIdStr("x123456789abcdefg")), 0x80559e11);
  EXPECT_TRUE(online_id == OnlineId("0123456789abcdef"));
  EXPECT_EQ(online_id.Get().term, 0);

  YnCommId title;
  EXPECT_EQ(YnCommId::Parse(&title, "KXTA00001_7x and more", 12), 0);
  for (const char* text : {"KXTA00002-01", "KXTA00002_1", "KXTA00002_001", ""}) {
    EXPECT_EQ(Code(YnCommId::Parse(&title, text)), 0x80559e11) << text;
  }
  char text[13];
  EXPECT_EQ(YnCommId::Build(title, text, 13), 0);
  EXPECT_STREQ(text, "KXTA00001_07");
  EXPECT_EQ(Code(YnCommId::Build(title, text, 12)), 0x80550602);

  KroYnCommunicationId record = title.Get();
  record.term = record.reserved = 1;
  EXPECT_TRUE(record == title);
  ++record.num;
  EXPECT_TRUE(title != record);
}

}  // namespace
