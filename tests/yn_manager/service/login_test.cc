// Tests of the operations that only the login service offers: those with a callback, and those for
// signing in.
#include "manager_fixture.h"
#include "system/user_service/user_service.h"
#include "yn_manager/service/login_requests.h"
#include "yn_manager/service/operations.h"
#include "yn_manager/service/uncalled_operations.h"

namespace KroYnManager {
namespace {

using testing::HasSubstr;

constexpr KroYnLoginId kLoginId = {"alice@example.org", {}};
constexpr KroYnPassword kPassword = {"sesame"};
constexpr char kPasswordGrant[] = "grant_type=password";

class LoginTest : public ManagerTest {
 protected:
  LoginTest() {
    server_.Answer(kPasswordGrant, Response(200, R"({"token_type":"bearer","scope":"openid",)"
                                                 R"("ynsso_token":"ynsso=s50; Path=/"})"));
    server_.Answer(kAuthorizePath,
                   Response(302, "", "Location: a://b/?code=c0de\r\nX-YN-GRANT-CODE: c0de\r\n"));
    server_.Answer("grant_type=authorization_code",
                   Response(200, R"({"refresh_token":")" + Account(0).refresh_token + "\"," +
                                     TokenAnswer(0).substr(1)));
    Start(2);
  }

  LoginSvc& login() { return *LoginSvc::GetInstance(); }

  // Waits for the callback and returns the outcome that it gets. The End has to read the same
  // outcome.
  uint32_t Finish(const Operation& operation, int32_t begun, auto end, auto... outputs) {
    if (begun < 0) return begun;
    const uint32_t heard = NextOutcome();
    int32_t outcome = 1;
    end(operation, &outcome, outputs...);
    EXPECT_EQ(Code(outcome), heard);
    return heard;
  }
};

TEST_F(LoginTest, ALoginRequestCollectsAnAccountThatCannotBeBoundHere) {
  const Operation operation = NewOperation(CreateLoginRequest(login(), kNoUser));
  EXPECT_EQ(Code(BeginLoginGetWebAccessToken(operation)), 0x80559b0a);
  EXPECT_EQ(Code(LoginBind(login(), operation.request_id, kFirstUserId)), 0x80559b13);
  EXPECT_EQ(
      Finish(operation, BeginLoginValidateCredential(operation, kLoginId, kPassword), EndSignin),
      0u);
  KroYnLoginId email;
  KroYnOnlineId id;
  EXPECT_EQ(LoginGetEmail(operation.request_id, email), 0);
  EXPECT_STREQ(email.text, kLoginId.text);
  EXPECT_EQ(LoginGetAccountInfo(operation.request_id, nullptr, &id), 0);
  EXPECT_STREQ(id.data, "Alice_00");

  Grant grant = {};
  EXPECT_EQ(
      Finish(operation, BeginLoginGetWebAccessToken(operation), EndLoginGetWebAccessToken, &grant),
      0u);
  EXPECT_EQ(grant.access_token.text, AccessToken(0));
  KroYnAuthorizationCode code = {};
  EXPECT_EQ(
      Finish(operation, BeginLoginGetAuthorizationCode(operation, {"client", {}}, "a:b", nullptr),
             EndLoginGetAuthorizationCode, &code),
      0u);
  EXPECT_STREQ(code.text, "c0de");
  EXPECT_THAT(server_.Requests(kAuthorizePath).back(), HasSubstr("ynsso=s50"));
  EXPECT_EQ(Code(BeginLoginCheckSignin(operation)), 0x80550007);

  EXPECT_EQ(Code(LoginBind(login(), operation.request_id, kFirstUserId + 1)), 0x80559b07);
  EXPECT_EQ(Code(LoginBind(login(), operation.request_id, kFirstUserId + 9)), 0x80550007);
  EXPECT_EQ(Code(LoginBind(login(), operation.request_id, kFirstUserId)), 0x80559b00);
  uint64_t account_id = 0;
  kroUserServiceGetYnAccountId(kFirstUserId, &account_id);
  EXPECT_EQ(account_id, Account(0).id);
  EXPECT_EQ(Fetch(0), TokenOf(0));
}

TEST_F(LoginTest, SigningInEndsWhereTheSingleSignOnTokenWouldBeStored) {
  EXPECT_EQ(Code(CreateLoginRequest(login(), kFirstUserId + 9)), 0x80550007);
  EXPECT_EQ(Code(CreateLoginRequest(login(), kFirstUserId)), 0x80550006);
  EXPECT_EQ(StatesOf(0), kSignedOut);
  const Operation operation = NewOperation(CreateLoginRequest(login(), kFirstUserId));
  EXPECT_EQ(operation.request_id, 0x10000001) << "the refused ones are gone";

  const auto add = [&](const char* cookie, int account) {
    return Code(LoginAddJsonInfo(login(), operation.request_id, cookie,
                                 InfoAnswer(Account(account)).c_str()));
  };
  EXPECT_EQ(add("", 0), 0x80559b0a);
  EXPECT_EQ(add("no cookie", 0), 0x80559b01);
  EXPECT_EQ(add("ynsso=s50;", 1), 0x80559b05);
  EXPECT_EQ(add("", 0), 0x80559b00);

  const auto validate = [&] {
    return Finish(operation, BeginLoginValidateCredential(operation, kLoginId, kPassword),
                  EndSignin);
  };
  EXPECT_EQ(validate(), 0x80559b00);
  server_.Answer(kPasswordGrant, Response(400, R"({"error_code":20})"));
  EXPECT_EQ(validate(), 0x80559b0b);
  EXPECT_EQ(StatesOf(0), kSignedOut);

  const Operation plain = NewOperation();
  EXPECT_EQ(Code(BeginLoginValidateCredential(plain, kLoginId, kPassword)), 0x80550003);
  EXPECT_EQ(Finish(plain, BeginRevalidatePassword(plain, kFirstUserId + 1, kLoginId, kPassword),
                   EndSignin),
            0x82e00014);
  EXPECT_EQ(StatesOf(1), kSignedOut);

  const KroYnQrCodeSession session = {};
  EXPECT_EQ(Code(kroYnManagerHulValidateQrCodeSession(kroYnManagerHulCreateRequest(), kFirstUserId,
                                                      &session)),
            0x80559b01);
}

TEST_F(LoginTest, ASigninCheckAsksTheServerOnlyWithoutAValidToken) {
  const int32_t request = kroYnManagerCoreCreateLoginRequest(kFirstUserId);
  ASSERT_EQ(AttachResult<KroYnManagerCoreResultLoginRequest>(request), 0);
  const Operation operation = NewOperation(request);
  for (int i = 0; i < 2; ++i) {
    EXPECT_EQ(Finish(operation, BeginLoginCheckSignin(operation), EndSignin), 0u);
    EXPECT_EQ(Cached(0), TokenOf(0));
    EXPECT_EQ(server_.Count(kAuthorizePath), 1u);
  }
}

TEST_F(LoginTest, ATitleTokenFetchesTheUsersOwnOnTheWayButNeverAnothers) {
  const auto fetch = [&](int user) {
    EXPECT_EQ(BeginGetGameTitleToken(NewOperation(), Id(user), {"KXTA00001", {}}, 0), 0);
    return NextOutcome();
  };
  server_.Answer(kInfoPath, Response(200, InfoAnswer(Account(0))));
  EXPECT_EQ(fetch(0), 0u);
  EXPECT_EQ(Cached(0), TokenOf(0));
  EXPECT_EQ(fetch(1), 0x80559b05);
  EXPECT_EQ(Cached(1), Failure(0x80559b03));
}

TEST_F(LoginTest, ChecksOfATitleAreAnsweredWithOrWithoutAUser) {
  const KroYnOnlineId id = Id(0);
  for (const KroYnOnlineId* user : {&id, static_cast<const KroYnOnlineId*>(nullptr)}) {
    const Operation update = NewOperation(), patch = NewOperation();
    SystemUpdate forced = {true, {}};
    TitlePatch found = {true, true};
    EXPECT_EQ(
        Finish(update, BeginCheckTitleSystemUpdate(update, user, "KXTA00001_00_too_long", true),
               EndCheckTitleSystemUpdate, &forced),
        0u);
    EXPECT_THAT(forced, testing::FieldsAre(false, 6));
    EXPECT_EQ(Finish(patch, BeginCheckTitlePatch(patch, user, nullptr, nullptr, nullptr, true),
                     EndCheckTitlePatch, &found),
              0u);
    EXPECT_THAT(found, testing::FieldsAre(false, false));
  }
  const Operation platform = NewOperation();
  EXPECT_EQ(Finish(platform, BeginPfAuth(platform, 0), EndPfAuth), 0u);
}

TEST_F(LoginTest, ARequestWithAnAnswerFromTheCacheNeverPassesItOffAsTheServers) {
  server_.Hold();
  const Operation first = NewOperation(), second = NewOperation();
  EXPECT_EQ(BeginGetHulToken(first, Id(0)), 0);
  EXPECT_EQ(BeginGetHulToken(second, Id(0)), 0);
  server_.Release();
  EXPECT_THAT(outcomes_.Next(2), testing::ElementsAre(0, 0));
  const auto update = [&] {
    return Finish(second, BeginUpdateHulToken(second, Id(0)), EndUpdateHulToken, nullptr);
  };
  server_.Answer(kInfoPath, Response(200, InfoAnswer(Account(1))));
  EXPECT_EQ(update(), 0x80550003);
  EXPECT_EQ(kroYnManagerCoreRequestClearUsedFlag(second.request_id), 0);
  EXPECT_EQ(update(), 0x80559b05);
}

TEST_F(LoginTest, ARedirectIsHandedOver) {
  const Operation operation = NewOperation();
  char location[512];
  EXPECT_EQ(Finish(operation,
                   BeginGetAuthorizationCodeRedirect(operation, Id(0), {"client", {}}, "a:b",
                                                     nullptr, "st4te"),
                   EndGetAuthorizationCodeRedirect, sizeof(location), location),
            0u);
  EXPECT_STREQ(location, "a://b/?code=c0de");
  EXPECT_THAT(server_.Requests(kAuthorizePath).back(), HasSubstr("state=st4te"));
}

TEST_F(LoginTest, ARequestThatIsDeletedOrOwnedByItsCommandGoesWithThatCommand) {
  const uint32_t idle = GetMemoryUse().now;
  server_.Hold();
  const Operation operation = NewOperation();
  EXPECT_EQ(BeginGetHulToken(operation, Id(0)), 0);
  EXPECT_EQ(Code(BeginGetHulToken(operation, Id(0))), 0x80559e05);
  ASSERT_TRUE(server_.Await(kTokenPath));
  EXPECT_EQ(login().DeleteRequest(operation.request_id), 0);
  EXPECT_EQ(NextOutcome(), 0x80559b02);
  server_.Release();

  // This operation also signs in again a user who was temporarily signed out.
  login().TemporarySignout(kFirstUserId);
  EXPECT_EQ(BeginUpdateAccessTokenInternal(login(), kFirstUserId, operation.callback), 0);
  EXPECT_EQ(NextOutcome(), 0u);
  EXPECT_EQ(login().CheckSigninNB(Id(0)), 0);
  EXPECT_TRUE(Eventually([&] { return GetMemoryUse().now == idle; }));
}

}  // namespace
}  // namespace KroYnManager
