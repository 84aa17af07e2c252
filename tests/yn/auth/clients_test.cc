// The token client and the account client against a scripted HTTPS server.

#include <future>

#include "answers.h"
#include "base/text.h"
#include "http/client/http.h"
#include "http/client/web_contexts.h"
#include "net/libnet/library.h"
#include "platform/net/wait_limit.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/output.h"
#include "support/sample_settings.h"
#include "support/web_services.h"
#include "system/kernel/process.h"
#include "yn/auth/account_client.h"
#include "yn/auth/hosts.h"
#include "yn/auth/token_client.h"
#include "yn/ynext/test_allocator.h"

namespace {

using namespace std::chrono_literals;
using std::string;

constexpr KroYnClientId kClient = {"id", {}};
constexpr KroYnClientSecret kSecret = {"s&t"};
constexpr KroYnAccessToken kToken = {"T", 0};

string Replaced(string text, const string& from, const string& to) {
  return text.replace(text.find(from), from.size(), to);
}

class AuthTest : public testing::Test {
 protected:
  explicit AuthTest(const char* environment = "yn") {
    MakeSampleDevice(device_, {{"OnlineEnvironment", environment}});
    lab::InstallCaList(device_.folder());
    kroKernelRyxInit();
    EXPECT_EQ(kroNetInit(), 0);
    EXPECT_EQ(contexts_.Open("Test", {0x4000, 0x30000, 0xc000}), 0);
    config_.http_template = kroHttpCreateTemplate(contexts_.http(), "a", KRO_HTTP_VERSION_1_1, 0);
  }

  // Returns the result of `operation(request)` on a new request of the token client.
  uint32_t OnTokenRequest(auto operation) {
    KroYnAuthTokenRequest* request;
    int32_t result = kroYnAuthTokenCreateRequest(&config_, &request);
    if (result == 0) result = operation(request);
    kroYnAuthTokenDestroyRequest(request);
    return Code(result);
  }
  // Returns the result of `operation(request)` on a new request of the account client.
  uint32_t OnCoreRequest(auto operation) {
    KroYnAuthCoreRequest* request;
    int32_t result = kroYnAuthCoreCreateRequest(&config_, &request);
    if (result == 0) result = operation(request);
    kroYnAuthCoreDestroyRequest(request);
    return Code(result);
  }

  int32_t RefreshOn(KroYnAuthTokenRequest* request, const char* scope = nullptr) {
    return kroYnAuthTokenGetAuthTokenByRefreshToken(request, &kClient, &kSecret, &kToken, scope,
                                                    &token_, &id_token_, &error_, nullptr, nullptr);
  }
  uint32_t Refresh(const char* scope = nullptr) {
    return OnTokenRequest([&](auto* request) { return RefreshOn(request, scope); });
  }
  uint32_t UserInfo(const KroYnAccessToken& token = kToken) {
    return OnCoreRequest([&](auto* request) {
      return kroYnAuthCoreUserInfo(request, &token, &id_token_, &fixed_, &variable_, &parental_,
                                   &error_);
    });
  }
  uint32_t Authorize() {
    return OnCoreRequest([&](auto* request) {
      return kroYnAuthCoreAuthorize(request, &sso_, &kClient, "a://b", "x,y", "c", 0, &code_,
                                    &error_);
    });
  }
  uint32_t GetTicket() {
    return OnCoreRequest([&](auto* request) {
      return kroYnAuthCoreGetTicket(request, &kToken, sizeof ticket_, &ticket_length_, ticket_,
                                    &error_);
    });
  }

  WebRequest LastRequest() const { return server_.requests().back(); }
  void AwaitRequests(size_t count) {
    ASSERT_TRUE(Eventually([&] { return server_.requests().size() == count; }));
  }

  WebServices server_;
  TestDevice device_{"auth_host = " + server_.Host() + "\nticket_host = " + server_.Host() +
                     "\nuser_info_host = " + server_.Host() +
                     "\nuser_info_rc_address = 10.1.2.3\n"};
  http::WebContexts contexts_;
  TestAllocator allocator_;
  KroYnAuthTokenConfig config_ = {allocator_, 0, 0};

  KroYnAuthTokenServerError error_ = {};
  KroYnAccessToken token_ = {};
  KroYnIdToken id_token_ = {};
  KroYnSsoToken sso_ = {"S", {}};
  KroYnAuthorizationCode code_ = {};
  KroYnFixedAccountInfo fixed_ = {};
  KroYnVariableAccountInfo variable_ = {};
  KroYnParentalControlInfo parental_ = {};
  uint8_t ticket_[1536];
  uint32_t ticket_length_ = 0;
};

TEST_F(AuthTest, ACodeIsExchangedOncePerRequest) {
  server_.Answer(200, R"({"note":"p,q}","expires_in":3600,"access_token":")" + string(255, 'T') +
                          R"(","token_type":"bearer","error":null,"id_token":"a.b.c",)"
                          R"("inner":{"error":"x"},"refresh_token":"R"})");
  const KroYnAuthorizationCode code = {"a&b=c/é", {}};
  bool has_refresh_token = false;
  KroYnAccessToken refresh_token = {"old one", 7};
  const auto exchange = [&](auto* request) {
    return kroYnAuthTokenGetAuthToken(request, &kClient, &kSecret, &code, "m://l", &token_,
                                      &id_token_, &has_refresh_token, &refresh_token, &error_);
  };
  KroRtcTick before, after;
  ASSERT_EQ(kroRtcGetCurrentNetworkTick(&before), 0);
  const auto twice = [&](auto* request) {
    EXPECT_EQ(exchange(request), 0);
    return exchange(request);
  };
  EXPECT_EQ(OnTokenRequest(twice), 0x80550003);
  kroRtcGetCurrentNetworkTick(&after);

  ASSERT_EQ(server_.connections(), 1);
  EXPECT_EQ(LastRequest().Target(), "POST /2.0/oauth/token");
  EXPECT_EQ(LastRequest().Header("Content-Type"), "application/x-www-form-urlencoded");
  EXPECT_EQ(LastRequest().body,
            "code=a%26b%3Dc%2F%C3%A9&grant_type=authorization_code&redirect_uri=m%3A%2F%2Fl"
            "&client_id=id&client_secret=s%26t");
  EXPECT_EQ(token_.text, string(255, 'T'));
  EXPECT_GE(token_.expires, before + 3'600'000'000);
  EXPECT_LE(token_.expires, after + 3'600'000'000);
  EXPECT_STREQ(id_token_.text, "a.b.c");
  EXPECT_EQ(id_token_.expires, token_.expires);
  EXPECT_TRUE(has_refresh_token);
  EXPECT_STREQ(refresh_token.text, "R");
  EXPECT_EQ(refresh_token.expires, 0u);
}

TEST_F(AuthTest, ARefreshReadsAChunkedAnswerAndLeavesNoOldIdToken) {
  const string body = TokenAnswer("new", R"(,"pad":")" + string(2000, 'x') + "\"");
  std::ostringstream answer;
  answer << "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n" << std::hex << body.size();
  server_.AnswerAndClose(answer.str() + "\r\n" + body + "\r\n0\r\n\r\n");
  strcpy(id_token_.text, "old");
  EXPECT_EQ(Refresh("wek:ryx"), 0u);
  EXPECT_EQ(LastRequest().body,
            "scope=wek%3Aryx&grant_type=refresh_token&refresh_token=T&client_id=id"
            "&client_secret=s%26t");
  EXPECT_STREQ(token_.text, "new");
  EXPECT_STREQ(id_token_.text, "");
}

TEST_F(AuthTest, RefusedAndSpoiltGrantsHaveTheirCodes) {
  const string good = Response(200, TokenAnswer("T"));
  const std::pair<string, uint32_t> cases[] = {
      {Response(400, R"({"error":"invalid_grant"})"), 0x82e00000},
      {Response(401, R"({"error_code":7})", "WWW-Authenticate: Bearer\r\n"), 0x82e00007},
      {Response(503, R"({"error_code":1234})"), 0x82e101f7},
      {Response(400, R"({"error_code":-1})"), 0x82e10190},
      {Response(400, R"({"error_code":4294967316})"), 0x82ffffff},
      {Response(200, TokenAnswer("T", R"(,"error_code":"20")")), 0x82e00014},
      {Response(302, TokenAnswer("T"), "Location: /other\r\n"), 0x82e1012e},
      {Response(200, R"({"access_token":"T","expires_in":1})"), 0x80559b01},
      {Response(200, R"({"access_token":null,"token_type":null,"expires_in":null})"), 0x80559b01},
      {good.substr(0, good.size() - 1), 0x80559b01},
      {Response(200, TokenAnswer(string(256, 'T'))), 0x80559b01},
  };
  for (const auto& [answer, code] : cases) {
    server_.AnswerAndClose(answer);
    EXPECT_EQ(Refresh(), code) << answer;
  }
  EXPECT_EQ(server_.requests().size(), std::size(cases));

  server_.Answer(400, R"({"error":"e","error_code":20,"error_description":"x"})");
  EXPECT_EQ(Refresh(), 0x82e00014);
  EXPECT_THAT(error_, testing::FieldsAre(1, 400, 1, 20, testing::StrEq(""), testing::StrEq("x")));
}

TEST_F(AuthTest, WhatDoesNotFitOrHasNoMemoryIsNotSent) {
  EXPECT_EQ(Refresh(string(512, 'x').c_str()), 0x80431022);
  EXPECT_EQ(OnCoreRequest([&](auto* request) {
              const string half(1000, 'x');
              return kroYnAuthCoreAuthenticate(request, &kClient, &kSecret, half.c_str(),
                                               half.c_str(), nullptr, nullptr);
            }),
            0x80550005);
  allocator_.left = 0;
  EXPECT_EQ(Refresh(), 0x80550005);
  allocator_.left = 1;
  EXPECT_EQ(Refresh(), 0x80559d02);
  EXPECT_EQ(server_.connections(), 0);
}

TEST_F(AuthTest, AnAbortOrADestroyEndsTheWaitForASilentServer) {
  size_t turn = 0;
  for (const bool destroy : {false, true}) {
    server_.KeepSilent();
    KroYnAuthTokenRequest* request;
    ASSERT_EQ(kroYnAuthTokenCreateRequest(&config_, &request), 0);
    auto result = std::async(std::launch::async, [&] { return RefreshOn(request); });
    AwaitRequests(++turn);
    EXPECT_EQ((destroy ? kroYnAuthTokenDestroyRequest : kroYnAuthTokenAbortRequest)(request), 0);
    EXPECT_EQ(Code(result.get()), 0x80559b02);
    if (!destroy) kroYnAuthTokenDestroyRequest(request);
  }
  const auto aborted_before = [&](auto* request) {
    kroYnAuthTokenAbortRequest(request);
    return RefreshOn(request);
  };
  EXPECT_EQ(OnTokenRequest(aborted_before), 0x80559b02);
  EXPECT_EQ(server_.connections(), 2);
}

TEST_F(AuthTest, NoAbortIsLostWheneverItComes) {
  for (int round = 0; round < 40; ++round) {
    server_.KeepSilent();
    const auto race = [&](auto* request) {
      std::jthread aborter([&] {
        std::this_thread::sleep_for(round * round * 2us);
        kroYnAuthTokenAbortRequest(request);
      });
      return RefreshOn(request);
    };
    ASSERT_EQ(OnTokenRequest(race), 0x80559b02);
  }
}

TEST_F(AuthTest, AnAnswerWithoutEndHoldsAnExchangeForTwoMinutes) {
  server_.Trickle("HTTP/1.1 200 OK\r\nX-Long: ");
  auto result = std::async(std::launch::async, [&] { return Refresh(); });
  AwaitRequests(1);
  platform::WaitLimit::PassTime(110s);
  EXPECT_EQ(result.wait_for(100ms), std::future_status::timeout);
  platform::WaitLimit::PassTime(10s);
  EXPECT_EQ(result.get(), 0x80431068);
}

TEST_F(AuthTest, AReceiveTimeOutReachesTheExchange) {
  server_.KeepSilent();
  const auto impatient = [&](auto* request) {
    kroYnAuthCoreSetTimeout(request, 0, 0, 0, 0, 50'000);
    return kroYnAuthCoreRefreshSsoToken(request, &sso_, &kClient, &kSecret, nullptr);
  };
  kroHttpSetRecvTimeOut(config_.http_template, UINT32_MAX);
  EXPECT_EQ(OnCoreRequest(impatient), 0x80431068);
}

TEST_F(AuthTest, APasswordGivesAnSsoTokenThatIsRenewedInPlace) {
  const auto authenticate = [&](auto* request) {
    return kroYnAuthCoreAuthenticate(request, &kClient, &kSecret, "a@b", "p w", &sso_, &error_);
  };
  const string long_token(1000, 'k');
  server_.Answer(302, SsoAnswer("ynsso=" + long_token + "; Path=/"), "Location: /x\r\n");
  EXPECT_EQ(OnCoreRequest(authenticate), 0u);
  EXPECT_EQ(LastRequest().body,
            "username=a%40b&password=p%20w&grant_type=password&client_id=id&client_secret=s%26t"
            "&scope=openid");

  server_.Answer(200, SsoAnswer("ynsso=a=c;"));
  EXPECT_EQ(OnCoreRequest([&](auto* request) {
              return kroYnAuthCoreRefreshSsoToken(request, &sso_, &kClient, &kSecret, nullptr);
            }),
            0u);
  EXPECT_EQ(LastRequest().Header("Cookie"), "ynsso=" + long_token + ";");
  EXPECT_EQ(LastRequest().body,
            "grant_type=sso_cookie&client_id=id&client_secret=s%26t&scope=openid");
  EXPECT_STREQ(sso_.text, "a=c");

  for (const string& answer :
       {SsoAnswer("ynsso=abc"), SsoAnswer("a;b"), Replaced(SsoAnswer("a=b;"), "scope", "hope")}) {
    server_.Answer(200, answer);
    EXPECT_EQ(OnCoreRequest(authenticate), 0x80559b01) << answer;
  }
}

TEST_F(AuthTest, AuthorizeFindsItsCodeOrItsRefusalInTheRedirect) {
  const struct {
    int status;
    string lines;
    uint32_t result;
    string code = "untouched";
  } cases[] = {
      {302, GrantLines("abc"), 0, "abc"},
      {302, GrantLines("abc", "last_error=0&state=error=1&error#error=1"), 0, "abc"},
      {302, GrantLines("abc", "state=s&error=denied"), 0x82e00000},
      {302, GrantLines("abc", "error=denied&error_code=4165"), 0x82e01045},
      {302, GrantLines("abc", "code=" + string(256, 'c')), 0x80550005},
      {302, GrantLines(string(128, 'c')), 0, string(128, 'c')},
      {302, GrantLines(string(129, 'c')), 0x80550005},
      {302, "Location: a://b\r\n", 0x80432025},
      {302, "X-YN-GRANT-CODE: abc\r\n", 0x80432025},
      {200, GrantLines("abc"), 0, ""},
      {303, GrantLines("abc"), 0x82e1012f},
  };
  for (const auto& [status, lines, result, code] : cases) {
    server_.Answer(status, "{}", lines);
    strcpy(code_.text, "untouched");
    EXPECT_EQ(Authorize(), result) << lines;
    EXPECT_EQ(code_.text, code) << lines;
  }
  EXPECT_EQ(LastRequest().Target(),
            "GET /2.0/oauth/authorize?redirect_uri=a%3A%2F%2Fb&response_type=code&client_id=id"
            "&scope=x%2Cy&prompt=none");
  EXPECT_EQ(LastRequest().Header("Cookie"), "ynsso=S;");
  EXPECT_EQ(LastRequest().Header("X-YN-CONSOLE-TOKEN"), "");
}

TEST_F(AuthTest, AuthorizeRedirectGivesTheWholeLocationOrNone) {
  char location[8];
  const auto redirect = [&](const string& lines) {
    server_.Answer(302, "", lines);
    return OnCoreRequest([&](auto* request) {
      return kroYnAuthCoreAuthorizeRedirect(request, &sso_, &kClient, "r", nullptr, "s t", "c", 1,
                                            sizeof location, location, nullptr);
    });
  };
  EXPECT_EQ(redirect("Location: a://b?c\r\n"), 0u);
  EXPECT_STREQ(location, "a://b?c");
  EXPECT_THAT(LastRequest().Target(), testing::EndsWith("client_id=id&state=s%20t&prompt=none"));
  EXPECT_EQ(LastRequest().Header("X-YN-CONSOLE-TOKEN"), "c");
  EXPECT_EQ(redirect("Location: a://b?cd\r\n"), 0x80550005);
  EXPECT_EQ(redirect("Location:\r\n"), 0x80559b09);
  EXPECT_EQ(redirect(""), 0x80432025);
}

TEST_F(AuthTest, TheTicketServersVerdictComesBeforeItsStatus) {
  const struct {
    string verdict;
    int status;
    size_t size;
    uint32_t result;
  } cases[] = {
      {"NG; reason=1f", 500, 0, 0x8055041f},
      {"ng;reason = 2; reason=3", 200, 0, 0x80550403},
      {"NG; reason=100", 200, 0, 0x80550480},
      {"NG; reason=-1", 200, 0, 0x80550480},
      {"NG", 200, 0, 0x80550480},
      {string(31, 'w'), 200, 0, 0x80550005},
      {"OK", 404, 0, 0x82e10194},
      {"OK", 200, 1536, 0x80550005},
      {"whatever; reason=1", 200, 10, 0},
      {"ok", 200, 1535, 0},
  };
  for (const auto& [verdict, status, size, result] : cases) {
    server_.Answer(status, string(size, 't'), "X-YN-Status: " + verdict + "\r\n");
    EXPECT_EQ(GetTicket(), result) << verdict;
  }
  EXPECT_EQ(base::AsText({ticket_, ticket_length_}), string(1535, 't'));
  EXPECT_EQ(LastRequest().Target(), "POST /nav/auth_token");
  EXPECT_EQ(LastRequest().Header("X-Platform-Version"), "KX9 0.91");
  EXPECT_EQ(LastRequest().body, "access_token=T");
  server_.Answer(200, "t");
  EXPECT_EQ(GetTicket(), 0x80432025);
}

TEST_F(AuthTest, OnlyTheServicesOwnAuthoritiesVouchForTheTicketServer) {
  const lab::Credential other = lab::ListedAuthority(5);
  server_.Present(lab::MakeCertificate(
      {.name = "localhost", .issuer = &other, .key = lab::ListedAuthority(0).key}));
  server_.Answer(200, kUserAnswer, "X-YN-Status: OK\r\n");
  EXPECT_NE(GetTicket(), 0u);
  EXPECT_THAT(server_.requests(), testing::IsEmpty());
  EXPECT_EQ(UserInfo(), 0u);
}

TEST_F(AuthTest, UserInformationLandsAtItsBytes) {
  server_.Answer(200, kUserAnswer);
  EXPECT_EQ(UserInfo(), 0u);
  EXPECT_EQ(LastRequest().Target(), "GET /vl/api/v1/users/me/info");
  EXPECT_EQ(LastRequest().Header("Authorization"), "Bearer T");
  string expected(120, '\0');
  for (const auto& [at, text] : std::map<size_t, string>{{0, "\xef\xcd\xab\x89\x67\x45\x23\x01"},
                                                         {8, "m-0001"},
                                                         {73, "Alice_01"},
                                                         {93, "abgbkx9"},
                                                         {101, "\x01"},
                                                         {109, "gb"},
                                                         {114, "\xc6\x07\x07\x05"}}) {
    expected.replace(at, text.size(), text);
  }
  EXPECT_EQ(string(reinterpret_cast<char*>(&fixed_), sizeof fixed_), expected);
  EXPECT_STREQ(variable_.language.text, "en");
  EXPECT_EQ(variable_.age, 30);
  EXPECT_THAT(parental_, testing::FieldsAre(0, 0, 1));
}

TEST_F(AuthTest, RefusedOrIncompleteUserInformationWritesNothing) {
  const struct {
    int status;
    string body;
    uint32_t result;
  } cases[] = {
      {200, Replaced(kUserAnswer, "\"age\"", "\"aged\""), 0x80559b01},
      {200, Replaced(kUserAnswer, "\"ab\"", "\"a\""), 0x80559b01},
      {200, Replaced(kUserAnswer, "mAccountId", "other"), 0x80559b01},
      {200, Replaced(kUserAnswer, "parentalControl", "other"), 0x80559b01},
      {410, kUserAnswer, 0x80559b0d},
      {503, R"({"error":{"code":1}})", 0x80559b0e},
      {404, R"({"error_code":5})", 0x82f00194},
      {400, R"({"error":{"code":12582912}})", 0x82ffffff},
      {400, R"({"error":{"message":"a, {b}","messageKey":"k","code":2110}})", 0x8200083e},
  };
  for (const auto& [status, body, result] : cases) {
    server_.Answer(status, body);
    EXPECT_EQ(UserInfo(), result) << body;
    EXPECT_EQ(fixed_.account_id, 0u);
  }
  EXPECT_THAT(error_,
              testing::FieldsAre(1, 400, 1, 2110, testing::StrEq("k"), testing::StrEq("a, {b}")));
}

TEST_F(AuthTest, ATokenCannotAddHeaderLines) {
  EXPECT_EQ(UserInfo({"T\r\nX: y", 0}), 0x804311fe);
  EXPECT_EQ(server_.connections(), 0);
}

class RcTest : public AuthTest {
 protected:
  RcTest() : AuthTest("rc") {}
};

TEST_F(RcTest, UserInformationComesFromTheAuthorisationServer) {
  server_.Answer(200, kUserAnswer);
  EXPECT_EQ(UserInfo({"T&u", 0}), 0u);
  EXPECT_EQ(LastRequest().Target(), "GET /regcam/api/v1/users/me/info?accessToken=T%26u");
  EXPECT_EQ(LastRequest().Header("Host"), "10.1.2.3");
  EXPECT_EQ(LastRequest().Header("Authorization"), "");
}

TEST_F(RcTest, NoSecretGoesToAServerThatIsNotTrusted) {
  for (const auto& certificate :
       {WebServices::Certificate("localhost", false), WebServices::Certificate("other.test")}) {
    server_.Present(certificate);
    server_.Answer(200, TokenAnswer("T"));
    EXPECT_NE(Refresh(), 0u);
  }
  EXPECT_EQ(server_.connections(), 2);
  EXPECT_THAT(server_.requests(), testing::IsEmpty());
}

TEST(HostsTest, ANameIsWholeOrAFailure) {
  const TestDevice device("auth_host = auth.{env}.test\n");
  MakeSampleDevice(device);
  kroKernelRyxInit();
  char name[13];
  EXPECT_EQ(kroYnAuthTokenGetFqdn(name, 13), 12);
  EXPECT_STREQ(name, "auth.yn.test");
  EXPECT_EQ(Code(kroYnAuthTokenGetFqdn(name, 12)), 0x80559b00);
  EXPECT_EQ(Code(kroYnAuthTokenGetTicketFqdn(name, 13)), 0x80559b00);
  EXPECT_EQ(Code(kroYnAuthTokenGetRcHulUserInfoFqdn(name, 13)), 0x80559b0c);
}

TEST(StoredTextTest, UserInformationNeedsOnlyTheIdentityUnderEitherNames) {
  const string text =
      R"({"account_id":18446744073709551615,"domain":"abc","COUNTRY_CODE":"Us",)"
      R"("online_id":"0123456789abcdefgh","dateOfBirth":"x199012","subaccount":"yes",)"
      R"("parentalControl":{"chatRestriction":"Yes","contentRestriction":"no"}})";
  KroYnFixedAccountInfo fixed;
  KroYnParentalControlInfo parental;
  ASSERT_EQ(kroYnAuthCoreParseJsonUserInfo(text.c_str(), 2048, &fixed, nullptr, &parental), 0);
  EXPECT_EQ(fixed.account_id, UINT64_MAX);
  EXPECT_EQ(base::FieldText(fixed.yn_id.handle.data), "0123456789abcdef");
  EXPECT_EQ(fixed.yn_id.handle.term, 0);
  EXPECT_EQ(base::FieldText(fixed.yn_id.domain), "abus");
  EXPECT_THAT(fixed.date_of_birth, testing::FieldsAre(1990, 12, 0));
  EXPECT_EQ(fixed.is_sub_account, 0);
  EXPECT_THAT(parental, testing::FieldsAre(0, 1, 0));

  const auto parse = [](const char* json, uint32_t length) {
    return Code(kroYnAuthCoreParseJsonUserInfo(json, length, nullptr, nullptr, nullptr));
  };
  EXPECT_EQ(parse(text.c_str(), 80), 0x80559b01);
  EXPECT_EQ(parse(R"({"error_code":3})", 2048), 0x82f000c8);
}

TEST(StoredTextTest, ACookieEndsWithinItsLength) {
  KroYnSsoToken token;
  EXPECT_EQ(kroYnAuthCoreParseSsoCookie("any=abc; Path=/", 8, &token), 0);
  EXPECT_STREQ(token.text, "abc");
  EXPECT_EQ(Code(kroYnAuthCoreParseSsoCookie("any=abc; Path=/", 7, &token)), 0x80559b01);
  EXPECT_EQ(Code(kroYnAuthCoreParseSsoCookie("", 7, &token)), 0x80550003);
}

TEST(TokenTextTest, AnIdTokenNamesItsIssuer) {
  const string payload = "eyJpc3MiOiJ4IiwiZW52X2lzc19pZCI6MjU2fQ";
  KroYnIdTokenInfo info = {};
  EXPECT_EQ(kroYnAuthTokenParseIdToken(("x." + payload + ".y").c_str(), &info), 0);
  EXPECT_EQ(info.env_issuer_id, 256u);
  const std::pair<string, uint32_t> cases[] = {
      {"x." + payload, 0},
      {"x." + payload + "..y", 0x80550003},
      {"x..y", 0x80559b01},
      {payload, 0x80559b01},
      {"x.e*J9.y", 0x80558004},
      {"." + string(3000, 'A'), 0x80559b01},
      // RFC 7519, 3.1.
      {"eyJ0eXAiOiJKV1QiLA0KICJhbGciOiJIUzI1NiJ9.eyJpc3MiOiJqb2UiLA0KICJleHAiOjEzMDA4MTkzODAsDQogIm"
       "h0dHA6Ly9leGFtcGxlLmNvbS9pc19yb290Ijp0cnVlfQ.dBjftJeZ4CVP-mB92K27uhbUJU1p1r_wW1gFWFOEjXk",
       0x80559b01},
  };
  for (const auto& [token, result] : cases) {
    EXPECT_EQ(Code(kroYnAuthTokenParseIdToken(token.c_str(), nullptr)), result) << token;
  }
}

TEST(TokenTextTest, OnlyAnEmptyOrEndlessAccessTokenIsRefusedAndNoneIsPrinted) {
  std::vector<uint32_t> results;
  const string log = CapturedOutput([&] {
    for (const size_t length : {36, 40, 0, 256}) {
      results.push_back(Code(kroYnAuthTokenCheckAccessToken(string(length, 'Q').c_str())));
    }
  });
  EXPECT_THAT(results, testing::ElementsAre(0, 0, 0x80559b01, 0x80559b01));
  EXPECT_EQ(std::ranges::count(log, '\n'), 3);
  EXPECT_THAT(log, testing::HasSubstr("Token length is invalid(len=40)"));
  EXPECT_THAT(log, testing::Not(testing::HasSubstr("Q")));
}

TEST(TokenTextTest, HexadecimalDigitsFillNoMoreThanTheRoom) {
  uint8_t bytes[4] = {};
  hexStrToBin("0aFf7", bytes, 4);
  EXPECT_THAT(bytes, testing::ElementsAre(0x0a, 0xff, 0x70, 0));
  hexStrToBin("123456", bytes, 1);
  EXPECT_THAT(bytes, testing::ElementsAre(0x12, 0xff, 0x70, 0));
}

TEST(TokenTextTest, Base64NeedsRoomForItsNul) {
  char text[5];
  EXPECT_EQ(kroYnAuthTokenBase64Encode("\xfb\xff", 2, text, 4), 0);
  EXPECT_EQ(kroYnAuthTokenBase64UrlEncode("\xfb\xff", 2, text, 5), 3);
  EXPECT_STREQ(text, "-_8");
  uint8_t bytes[2];
  uint32_t count;
  EXPECT_EQ(Code(kroYnAuthTokenBase64UrlDecode(text, 3, bytes, 1, &count)), 0x80550003);
  EXPECT_EQ(kroYnAuthTokenBase64UrlDecode(text, 3, bytes, 2, &count), 0);
  EXPECT_EQ(base::AsText({bytes, count}), "\xfb\xff");
}

}  // namespace
