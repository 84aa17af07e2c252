// Tests of requests and their operations, with the updater and scripted servers.

#include <future>

#include "base/bytes.h"
#include "common_lib/json/json_manager.h"
#include "http/client/http.h"
#include "http/client/web_contexts.h"
#include "net/libnet/library.h"
#include "platform/clock.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/sample_settings.h"
#include "support/web_services.h"
#include "system/kernel/process.h"
#include "system/power_control/power_control.h"
#include "updater/core/upsrv.h"
#include "yn/auth/answers.h"
#include "yn_manager/requests/core.h"

namespace {

using namespace KroYnManager;
using namespace std::chrono_literals;
using std::string;
using testing::ElementsAre, testing::EndsWith, testing::HasSubstr, testing::StartsWith;

constexpr uint32_t kInvalid = 0x80550003;
constexpr uint32_t kAborted = 0x80559b02;
constexpr uint64_t kAccountId = 81985529216486895;

constexpr KroYnAccessToken kRefreshToken = {"R", 0};
constexpr KroYnSsoToken kSso = {"S", {}};
constexpr KroYnLoginId kLoginId = {"a@b", {}};
constexpr KroYnPassword kPassword = {"pw"};
constexpr KroYnClientId kSystemClient = {"00000000-0000-0000-0000-000000000000", {}};
constexpr KroYnClientId kOtherClient = {"other", {}};

const string kAsSystem = "client_id=00000000-0000-0000-0000-000000000000";
const string kAsCoprocessor = "client_id=4f2d8c61-0e3b-47a9-9c15-d7e2a08b36f4";

class RequestListTest : public testing::Test {
 protected:
  RequestListTest() {
    EXPECT_EQ(_kroYnManagerCreateMemoryFromKernel(0, 0x2c000, "Test"), 0);
    empty_heap_ = GetMemoryUse().now;
    EXPECT_EQ(kroYnManagerCoreInit(), 0);
  }
  ~RequestListTest() override {
    kroYnManagerCoreTerm();
    EXPECT_EQ(GetMemoryUse().now, empty_heap_);
  }

  static int32_t NewLoginRequest() {
    const int32_t id = kroYnManagerCoreCreateLoginRequest(7);
    _kroYnManagerRequestSetResult(id, 0, NewResult<KroYnManagerCoreResultLoginRequest>());
    return id;
  }

  static uint32_t StoredCode(int32_t id) {
    int32_t code = 1;
    EXPECT_EQ(kroYnManagerCoreGetResultCode(id, &code), 0);
    return Code(code);
  }

  uint32_t empty_heap_;
  int32_t code_ = 1;
};

TEST_F(RequestListTest, TheLowestFreeIdIsNextUntilTheHeapIsFull) {
  for (int32_t id = 0x10000001; id <= 0x10000004; ++id) {
    EXPECT_EQ(kroYnManagerCoreCreateRequest(), id);
  }
  EXPECT_EQ(kroYnManagerCoreDeleteRequest(0x10000003), 0);
  EXPECT_EQ(kroYnManagerCoreDeleteRequest(0x10000001), 0);
  EXPECT_EQ(Code(kroYnManagerCoreDeleteRequest(0x10000001)), kInvalid);
  for (const int32_t id : {0x10000001, 0x10000003, 0x10000005}) {
    EXPECT_EQ(kroYnManagerCoreCreateRequest(), id);
  }
  int32_t result;
  while ((result = kroYnManagerCoreCreateRequest()) > 0) continue;
  EXPECT_EQ(Code(result), 0x80550005);
  EXPECT_EQ(Code(kroYnManagerCoreUpdateTicket(0x10000001, &kRefreshToken)), 0x80550005);
  EXPECT_EQ(StoredCode(0x10000001), 0x80550005);
}

TEST_F(RequestListTest, AfterTheEndNoIdNamesARequest) {
  const int32_t id = NewLoginRequest();
  EXPECT_EQ(Code(kroYnManagerCoreInit()), 0x80550001);
  EXPECT_EQ(kroYnManagerCoreTerm(), 0);
  KroYnManagerServerError error;
  EXPECT_EQ(Code(kroYnManagerCoreGetServerError(id, &error)), kInvalid);
  EXPECT_EQ(Code(kroYnManagerCoreRequestClearUsedFlag(id)), kInvalid);
  EXPECT_EQ(Code(kroYnManagerCoreSetTimeout(id, 1, 1, 1, 1, 1)), kInvalid);
  EXPECT_EQ(Code(kroYnManagerCoreCreateRequest()), 0x80550002);
  EXPECT_EQ(Code(kroYnManagerCoreDeleteRequest(id)), 0x80550002);
  EXPECT_EQ(Code(kroYnManagerCorePfAuth(id, 0)), 0x80550002);
}

TEST_F(RequestListTest, ARequestServesOneOperationUntilItIsCleared) {
  const int32_t id = kroYnManagerCoreCreateRequest();
  EXPECT_EQ(Code(kroYnManagerCorePfAuthGetResult(id, &code_)), 0x80559b00);
  EXPECT_EQ(Code(kroYnManagerCoreGetTitleTokenGetResult(id, &code_, nullptr)), kInvalid);

  EXPECT_EQ(kroYnManagerCorePfAuth(id, 0), 0);
  EXPECT_EQ(kroYnManagerCorePfAuthGetResult(id, &code_), 0);
  EXPECT_EQ(Code(kroYnManagerCoreUpdateTicketGetResult(id, &code_, nullptr)), 0x80559b00);
  EXPECT_EQ(Code(_kroYnManagerRequestSetResult(id, 5, NewResult<KroYnManagerCoreResultBind>())),
            0x80559b06);
  EXPECT_EQ(Code(kroYnManagerCoreValidateQrCodeSession(id, nullptr, nullptr)), kInvalid);
  KroYnManagerCoreResultType type;
  EXPECT_EQ(kroYnManagerCoreRequestGetResultType(id, &type), 0);
  EXPECT_EQ(type, 16);

  EXPECT_EQ(kroYnManagerCoreRequestClearUsedFlag(id), 0);
  EXPECT_EQ(kroYnManagerCoreRequestIsSetResult(id), 0);
  EXPECT_EQ(Code(kroYnManagerCoreValidateQrCodeSession(id, nullptr, nullptr)), 0x80559b01);
  EXPECT_EQ(StoredCode(id), 0x80559b01);
}

TEST_F(RequestListTest, OnlyALoginRequestKeepsAnAccount) {
  const int32_t plain = kroYnManagerCoreCreateRequest(), login = NewLoginRequest();
  EXPECT_EQ(Code(_kroYnManagerRequestSetSsoToken(plain, &kSso)), kInvalid);
  EXPECT_EQ(_kroYnManagerRequestSetLocalUserId(plain, 3), 0);
  EXPECT_EQ(Code(_kroYnManagerRequestSetLocalUserId(plain, 4)), kInvalid);

  KroYnSsoToken sso;
  KroYnLoginId email = {"old", {}};
  EXPECT_EQ(Code(_kroYnManagerRequestGetSsoToken(login, &sso)), 0x80559b0a);
  EXPECT_EQ(Code(_kroYnManagerRequestGetEmail(login, &email)), kInvalid);
  EXPECT_STREQ(email.text, "");
  EXPECT_EQ(_kroYnManagerRequestSetSsoToken(login, &kSso), 0);
  EXPECT_EQ(_kroYnManagerRequestGetSsoToken(login, &sso), 0);
  EXPECT_STREQ(sso.text, "S");
}

TEST_F(RequestListTest, ThreadsMayReadClearAndDeleteTheSameRequest) {
  constexpr int32_t kId = 0x10000001;
  std::atomic<int> created = 0, deleted = 0;
  const auto work = [&] {
    for (int round = 0; round < 1000; ++round) {
      KroYnManagerServerError error;
      created += kroYnManagerCoreCreateRequest() > 0;
      kroYnManagerCorePfAuth(kId, 0);
      kroYnManagerCoreGetServerError(kId, &error);
      kroYnManagerCoreRequestClearUsedFlag(kId);
      for (int32_t id = kId; id < kId + 8; ++id) deleted += kroYnManagerCoreDeleteRequest(id) == 0;
    }
  };
  { const std::jthread first(work), second(work), third(work); }
  EXPECT_EQ(created, 3000);
  EXPECT_EQ(deleted, 3000);
  EXPECT_EQ(GetMemoryUse().now, empty_heap_);
}

class OperationsTest : public RequestListTest {
 protected:
  // The system's installed version is 01.610.001.
  void Start(const char* environment = "yn") {
    MakeSampleDevice(device_, {{"OnlineEnvironment", environment}});
    lab::InstallCaList(device_.folder());
    kroKernelRyxInit();
    PowerControl::Init();
    ASSERT_EQ(jsonInit(), 0);
    ASSERT_EQ(kroNetInit(), 0);
    ASSERT_EQ(kroUpsrvInitializeInt(nullptr), 0);
    ASSERT_EQ(contexts_.Open("Test", {0x4000, 0x30000, 0xc000}), 0);
    template_ = kroHttpCreateTemplate(contexts_.http(), "a", KRO_HTTP_VERSION_1_1, 0);
  }
  ~OperationsTest() override { kroUpsrvTerminateInt(); }

  int32_t Ready(int32_t id = kroYnManagerCoreCreateRequest()) {
    EXPECT_EQ(_kroYnManagerRequestSetHttpCtxId(id, contexts_.http(), template_), 0);
    return id;
  }

  void AnswerRefresh() {
    server_.Answer(200, TokenAnswer("access", R"(,"id_token":"a.b.c","refresh_token":"new")"));
    server_.Answer(200, kUserAnswer);
  }
  void AnswerRedeem(const string& token, const string& more = "") {
    server_.Answer(302, "", GrantLines("code-" + token));
    server_.Answer(200, TokenAnswer(token, more));
  }
  void AnswerSignIn() {
    server_.Answer(200, SsoAnswer("ynsso=sso;"));
    AnswerRedeem("system");
    server_.Answer(200, kUserAnswer);
  }

  string List() const {
    const auto version = [](bool forced) { return forced ? "01.700.000" : "01.000.000"; };
    return R"(<update_data_list><region id="eu"><force_update>)"
           R"(<system level0_system_version="01.000.000" level1_system_version=")" +
           string(version(forces_sign_in_)) +
           R"("><product_requirement id="KXTA00001_00" level1_system_version="01.700.000" )"
           R"(level2_system_version="01.000.000"/></system></force_update>)"
           R"(<system_vog version="01.700.000"><update_data><image size="1">http://h/p</image>)"
           R"(</update_data></system_vog></region></update_data_list>)";
  }

  std::atomic<bool> forces_sign_in_ = false;
  ScriptedServer list_server_{[this](Peer& peer) {
    peer.ReadRequest();
    peer.Send(Response(200, List()));
  }};
  WebServices server_;
  TestDevice device_{
      "auth_host = " + server_.Host() + "\nticket_host = " + server_.Host() +
      "\nuser_info_host = " + server_.Host() + "\nupdate_list_host = " + list_server_.host() +
      "\nservice_domain = " + string(253, 'd') +
      "\ncoprocessor_client_secret = ProductionSecret"
      "\ndevelopment_client_secret = DevelopersSecret\nsystem_client_secret = TheSystemsSecret\n"};
  http::WebContexts contexts_;
  int32_t template_ = 0;

  SsoToken sso_ = {};
  Grant grant_ = {{"untouched", 0}, {}, {}, {}, {}};
  RefreshToken refresh_token_ = {};
  uint64_t account_id_ = 0;
};

TEST_F(OperationsTest, ARefreshBringsTokensAndTheAccount) {
  Start();
  AnswerRefresh();
  const int32_t id = Ready();
  ASSERT_EQ(Code(kroYnManagerCoreUpdateAccessToken(id, &kRefreshToken)), 0u);
  EXPECT_EQ(list_server_.connections(), 1);
  ASSERT_THAT(server_.Targets(),
              ElementsAre("POST /2.0/oauth/token", "GET /vl/api/v1/users/me/info"));
  EXPECT_EQ(server_.requests()[0].body,
            "scope=wek%3Aryx&grant_type=refresh_token&refresh_token=R&" + kAsCoprocessor +
                "&client_secret=ProductionSecret");
  EXPECT_EQ(server_.requests()[1].Header("Authorization"), "Bearer access");

  EXPECT_EQ(kroYnManagerCoreUpdateAccessTokenResult(id, &code_, &grant_, &refresh_token_), 0);
  EXPECT_EQ(code_, 0);
  EXPECT_STREQ(grant_.access_token.text, "access");
  EXPECT_STREQ(grant_.id_token.text, "a.b.c");
  EXPECT_EQ(grant_.fixed.account_id, kAccountId);
  EXPECT_EQ(grant_.parental.ugc_restriction, 1);
  EXPECT_FALSE(refresh_token_.is_set);
}

TEST_F(OperationsTest, AnUnknownEnvironmentNeverGetsTheProductionSecret) {
  Start("staging");
  AnswerRefresh();
  EXPECT_THAT(CapturedOutput([&] { kroYnManagerCoreUpdateAccessToken(Ready(), &kRefreshToken); }),
              HasSubstr("[YnMgrCore\t] setHulClientIdForSystem() Unknown YN Env(staging)\n"));
  EXPECT_THAT(server_.requests().at(0).body, EndsWith("client_secret=DevelopersSecret"));
}

TEST_F(OperationsTest, WithoutItsSecretOrTheUpdaterNothingIsSent) {
  const TestDevice without_secrets("auth_host = " + server_.Host() +
                                   "\nsystem_client_secret = TheSystemsSecret\n");
  MakeSampleDevice(without_secrets);
  kroKernelRyxInit();
  EXPECT_EQ(Code(kroYnManagerCoreUpdateAccessToken(Ready(), &kRefreshToken)), 0x80559b00);
  EXPECT_EQ(Code(kroYnManagerCoreCheckSignin(Ready(), &kSso, false)), 0x80182502);
  EXPECT_EQ(server_.connections(), 0);
}

TEST_F(OperationsTest, ARefusalLeavesOnlyItsCodeAndTheServersWords) {
  Start();
  server_.Answer(400, R"({"error":"invalid_grant","error_code":20,"error_description":")" +
                          string(200, 'x') + "\"}");
  const int32_t id = Ready();
  EXPECT_EQ(Code(kroYnManagerCoreUpdateAccessToken(id, &kRefreshToken)), 0x82e00014);
  EXPECT_EQ(server_.requests().size(), 1u);
  EXPECT_EQ(kroYnManagerCoreUpdateAccessTokenResult(id, &code_, &grant_, nullptr), 0);
  EXPECT_EQ(Code(code_), 0x82e00014);
  EXPECT_STREQ(grant_.access_token.text, "untouched");
  KroYnManagerServerError error;
  EXPECT_EQ(kroYnManagerCoreGetServerError(id, &error), 0);
  EXPECT_THAT(error, testing::FieldsAre(1, 400, 20, testing::StrEq(string(128, 'x')), testing::_));
}

TEST_F(OperationsTest, AForcedUpdateStopsEveryRoadToACodeOrAToken) {
  forces_sign_in_ = true;
  Start();
  KroYnAuthorizationCode unused;
  for (const int32_t result :
       {kroYnManagerCoreUpdateAccessToken(Ready(), &kRefreshToken),
        kroYnManagerCoreUpdateAccessTokenAndTicket(Ready(), &kRefreshToken),
        kroYnManagerCoreCheckSignin(Ready(), &kSso, true),
        kroYnManagerCoreGetAuthorizationCode(Ready(), &kSso, &kOtherClient, "r", "s", &unused),
        kroYnManagerCoreGetAppAccessToken(Ready(), &kSso, "r", "s"),
        kroYnManagerCoreGetAppAccessTokenByClientId(Ready(), &kSso, &kSystemClient, "r", "s")}) {
    EXPECT_EQ(Code(result), 0x8055000d);
  }
  EXPECT_EQ(server_.connections(), 0);

  // The update is asked for only after the password has been accepted.
  AnswerSignIn();
  const int32_t login = Ready(NewLoginRequest());
  EXPECT_EQ(Code(kroYnManagerCoreBind(login, nullptr, &kLoginId, &kPassword, &account_id_)),
            0x8055000d);
  EXPECT_EQ(_kroYnManagerRequestGetSsoToken(login, &sso_.value), 0);
  EXPECT_EQ(server_.requests().size(), 1u);
  EXPECT_EQ(list_server_.connections(), 7) << "a list with such a demand is not kept";
}

TEST_F(OperationsTest, TheUpdateCheckTellsTheLowestLevelThatIsForced) {
  Start();
  const auto check = [&](int level, const char* title, bool as_error) {
    bool required = true;
    KroYnManagerSystemUpdateLevel found = {};
    const int32_t result = kroYnManagerCoreCheckSystemUpdate(
        Ready(), KroYnManagerSystemUpdateLevel{level}, title, as_error, &required, &found);
    return std::tuple(Code(result), required, int{found});
  };
  using Finding = std::tuple<uint32_t, bool, int>;
  EXPECT_EQ(check(4, nullptr, true), Finding(kInvalid, false, 6));
  EXPECT_EQ(check(2, "KXTA00001_00", true), Finding(0, false, 6));
  EXPECT_EQ(check(3, "KXTA00002_00", true), Finding(0, false, 6));
  EXPECT_EQ(check(3, "KXTA00001_00", true), Finding(0x8055000e, true, 3));

  forces_sign_in_ = true;
  platform::PassTime(25h);
  EXPECT_EQ(check(2, nullptr, true), Finding(0x8055000e, true, 2));
  EXPECT_EQ(check(3, "KXTA00001_00", true), Finding(0x8055000d, true, 2));
  const int32_t id = Ready();
  bool required = false;
  KroYnManagerSystemUpdateLevel level;
  EXPECT_EQ(kroYnManagerCoreCheckSystemUpdate(id, KRO_YN_MANAGER_SYSTEM_UPDATE_LEVEL_TITLE, nullptr,
                                              false, &required, &level),
            0);
  SystemUpdate update;
  EXPECT_EQ(kroYnManagerCoreCheckSystemUpdateGetResult(id, &code_, &update), 0);
  EXPECT_EQ(Finding(code_, update.required, update.level), Finding(0, true, 2));
}

TEST_F(OperationsTest, ACredentialGoesThroughBothClients) {
  Start();
  AnswerSignIn();
  AnswerRedeem("dropped", R"(,"refresh_token":"refresh")");
  const int32_t id = Ready();
  ASSERT_EQ(Code(kroYnManagerCoreValidateCredential(id, &kLoginId, &kPassword, &account_id_)), 0u);
  EXPECT_EQ(account_id_, kAccountId);

  const string redirect = "redirect_uri=merun%3A%2F%2Flocal%2Fhul&";
  const string authorize = "GET /2.0/oauth/authorize?" + redirect + "response_type=code&";
  const auto seen = server_.requests();
  ASSERT_EQ(seen.size(), 6u);
  EXPECT_THAT(seen[0].body, StartsWith("username=a%40b&password=pw&grant_type=password&" +
                                       kAsSystem + "&client_secret=TheSystemsSecret"));
  EXPECT_THAT(seen[1].Target(), StartsWith(authorize + kAsSystem + "&scope="));
  EXPECT_GT(seen[1].Target().size(), 612u);
  EXPECT_EQ(seen[2].body, "code=code-system&grant_type=authorization_code&" + redirect + kAsSystem +
                              "&client_secret=TheSystemsSecret");
  EXPECT_EQ(seen[3].Header("Authorization"), "Bearer system");
  EXPECT_EQ(seen[4].Target(), authorize + kAsCoprocessor + "&scope=wek%3Aryx&prompt=none");
  EXPECT_EQ(seen[4].Header("Cookie"), "ynsso=sso;");
  EXPECT_THAT(seen[5].body, EndsWith(kAsCoprocessor + "&client_secret=ProductionSecret"));

  EXPECT_EQ(
      kroYnManagerCoreValidateCredentialGetResult(id, &code_, &sso_, &grant_, &refresh_token_), 0);
  EXPECT_STREQ(sso_.value.text, "sso");
  EXPECT_STREQ(grant_.access_token.text, "system");
  EXPECT_TRUE(refresh_token_.is_set);
  EXPECT_STREQ(refresh_token_.value.text, "refresh");
}

TEST_F(OperationsTest, ALoginRequestCollectsAcrossOperationsAndFailures) {
  Start();
  const int32_t id = Ready(NewLoginRequest());
  _kroYnManagerRequestSetEmail(id, &kLoginId);
  AnswerSignIn();
  AnswerRedeem("without refresh token");
  EXPECT_EQ(Code(kroYnManagerCoreValidateCredential(id, &kLoginId, &kPassword, &account_id_)),
            0x80559b01);
  server_.Answer(503);
  EXPECT_EQ(Code(kroYnManagerCoreCheckSignin(id, &kSso, false)), 0x82e101f7);

  KroYnAuthorizationCode code = {};
  server_.Answer(302, "", GrantLines("for other"));
  EXPECT_EQ(kroYnManagerCoreGetAuthorizationCode(id, &kSso, &kOtherClient, "r", "", &code), 0);
  EXPECT_THAT(server_.Targets().back(), EndsWith("client_id=other&prompt=none"));
  EXPECT_EQ(Code(kroYnManagerCoreGetAppAccessTokenByClientId(id, &kSso, &kOtherClient, "r", "s")),
            kInvalid);
  AnswerRedeem("web");
  EXPECT_EQ(kroYnManagerCoreGetAppAccessTokenByClientId(id, &kSso, &kSystemClient, "r", "s"), 0);

  EXPECT_EQ(kroYnManagerCoreBindGetResult(id, &code_, &sso_, &grant_), 0);
  EXPECT_STREQ(sso_.value.text, "sso");
  EXPECT_STREQ(grant_.access_token.text, "web");
  EXPECT_EQ(grant_.fixed.account_id, kAccountId);
  EXPECT_EQ(kroYnManagerCoreGetAuthorizationCodeGetResult(id, &code_, &code), 0);
  EXPECT_STREQ(code.text, "for other");
  KroYnLoginId email;
  EXPECT_EQ(_kroYnManagerRequestGetEmail(id, &email), 0);

  const int32_t bare = Ready(kroYnManagerCoreCreateLoginRequest(7));
  EXPECT_EQ(Code(kroYnManagerCoreCheckSignin(bare, &kSso, false)), kInvalid);
}

TEST_F(OperationsTest, ATicketComesWithItsTokenAndALocationNeedsRoom) {
  Start();
  AnswerRefresh();
  server_.Answer(200, "ticket", "X-YN-Status: OK\r\n");
  int32_t id = Ready();
  ASSERT_EQ(kroYnManagerCoreUpdateAccessTokenAndTicket(id, &kRefreshToken), 0);
  EXPECT_EQ(server_.requests().back().body, "access_token=access");
  Ticket ticket = {};
  EXPECT_EQ(kroYnManagerCoreUpdateAccessTokenAndTicketGetResult(id, &code_, nullptr, &ticket), 0);
  EXPECT_EQ(base::AsText({ticket.bytes, ticket.size}), "ticket");

  server_.Answer(302, "", "Location: r://x?code=1\r\n");
  id = Ready();
  ASSERT_EQ(kroYnManagerCoreGetAuthorizationCodeRedirect(id, &kSso, &kOtherClient, "r", "", "st"),
            0);
  char text[400] = {};
  EXPECT_EQ(Code(kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(id, &code_, 387, text)),
            0x80550005);
  EXPECT_EQ(kroYnManagerCoreGetAuthorizationCodeRedirectGetResult(id, &code_, 388, text), 0);
  EXPECT_STREQ(text, "r://x?code=1");
}

TEST_F(OperationsTest, AnAbortReachesEitherKindOfExchangeAndHoldsForGood) {
  Start();
  for (const size_t requests_by_then : {1, 3}) {
    if (requests_by_then == 3) server_.Answer(200, TokenAnswer("access"));
    server_.KeepSilent();
    const int32_t id = Ready();
    auto result =
        std::async(std::launch::async, kroYnManagerCoreUpdateAccessToken, id, &kRefreshToken);
    ASSERT_TRUE(Eventually([&] { return server_.requests().size() == requests_by_then; }));
    EXPECT_EQ(kroYnManagerCoreAbortRequest(id), 0);
    EXPECT_EQ(Code(result.get()), kAborted);
    EXPECT_EQ(StoredCode(id), kAborted);
    kroYnManagerCoreRequestClearUsedFlag(id);
    EXPECT_EQ(Code(kroYnManagerCoreUpdateTicket(id, &kRefreshToken)), kAborted);
  }
  EXPECT_EQ(server_.connections(), 3);
}

TEST_F(OperationsTest, AnOperationOnADeletedRequestLeavesTheIdsNextOwnerAlone) {
  Start();
  server_.KeepSilent();
  const int32_t id = Ready(NewLoginRequest());
  auto result = std::async(std::launch::async, kroYnManagerCoreCheckSignin, id, &kSso, false);
  ASSERT_TRUE(Eventually([&] { return server_.requests().size() == 1; }));
  EXPECT_EQ(kroYnManagerCoreRequestClearUsedFlag(id), 0);
  EXPECT_EQ(kroYnManagerCoreDeleteRequest(id), 0);
  ASSERT_EQ(kroYnManagerCoreCreateRequest(), id);
  EXPECT_EQ(Code(result.get()), kAborted);
  EXPECT_EQ(StoredCode(id), 0u);
  EXPECT_EQ(kroYnManagerCoreRequestIsSetResult(id), 0);
}

TEST_F(OperationsTest, TheRequestsTimeOutsReachItsExchanges) {
  Start();
  server_.KeepSilent();
  const int32_t id = Ready();
  kroHttpSetRecvTimeOut(template_, UINT32_MAX);
  kroYnManagerCoreSetTimeout(id, 0, 0, 0, 0, 50'000);
  EXPECT_EQ(Code(kroYnManagerCoreRefreshSsoToken(id, &sso_.value)), 0x80431068);
}

}  // namespace
