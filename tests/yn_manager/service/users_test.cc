// Tests of the start and the end, of the users' states, and of the queries that need no server.
#include "http/client/http.h"
#include "manager_fixture.h"
#include "net/libnet/pool.h"
#include "support/output.h"
#include "support/system_calls.h"
#include "system/kernel/process.h"
#include "system/user_service/user_service.h"
#include "yn_manager/service/yn_manager_int.h"

namespace KroYnManager {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

// Calls `function` with null pointers and zeros.
template <typename... Arguments>
uint32_t CallEmpty(int32_t (&function)(Arguments...)) {
  return Code(function(Arguments{}...));
}
std::vector<uint32_t> CallAllEmpty(auto&... functions) { return {CallEmpty(functions)...}; }

std::vector<uint32_t> CallThoseThatNeedPointers() {
  return CallAllEmpty(
      kroYnManagerIntGetOnlineId, kroYnManagerHulGetOnlineIdInternal, kroYnManagerIntGetYnId,
      kroYnManagerHulGetYnIdInternal, kroYnManagerIntGetAccountCountry,
      kroYnManagerIntGetAccountDateOfBirth, kroYnManagerIntIsSubAccount,
      kroYnManagerIntIsSubAccountByUserId, kroYnManagerIntGetUserInfo, kroYnManagerIntGetUserState,
      kroYnManagerIntGetUserNum, kroYnManagerIntGetUserList, kroYnManagerIntGetAccountId,
      kroYnManagerIntGetMAccountId, kroYnManagerIntGetHulTokenNB, kroYnManagerIntGetTicketNB,
      kroYnManagerIntOnlineId2UserId, kroYnManagerIntYnId2UserId, kroYnManagerIntAccountId2UserId,
      kroYnManagerIntMAccountId2UserId, kroYnManagerIntGetSigninState,
      kroYnManagerIntGetActiveSigninState, kroYnManagerIntGetYnEnv, kroYnManagerIntGetAccountYnEnv,
      kroYnManagerHulCheckYnState, kroYnManagerHulGetParentalControlInfoNB,
      kroYnManagerHulGetParentalControlFlag, kroYnManagerIntGetHulToken,
      kroYnManagerIntUpdateHulToken, kroYnManagerIntGetWebAppToken, kroYnManagerIntGetTicket,
      kroYnManagerIntGetAuthorizationCode, kroYnManagerIntGetAccountLanguage,
      kroYnManagerIntGetParentalControlInfo, kroYnManagerHulValidateQrCodeSession,
      kroYnManagerHulAddSigninStateCallback, kroYnManagerHulAddActiveSigninStateCallback,
      kroYnManagerHulAddUserStateCallback, kroYnManagerHulAddBeforeSignoutCallback,
      kroYnManagerHulRemoveSigninStateCallback, kroYnManagerHulRemoveActiveSigninStateCallback,
      kroYnManagerHulRemoveUserStateCallback, kroYnManagerHulRemoveBeforeSignoutCallback,
      kroYnManagerIntAbortRequest);
}

void ExpectRefusalsOfNoManager() {
  EXPECT_THAT(CallThoseThatNeedPointers(), testing::Each(0x80550002));
  EXPECT_THAT(CallAllEmpty(kroYnManagerHulInitSyncUsers, kroYnManagerHulTerm,
                           kroYnManagerHulUpdateLocalUserState, kroYnManagerIntSignout,
                           kroYnManagerIntCreateRequest, kroYnManagerIntDeleteRequest),
              testing::Each(0x80550002));
  KroYnManagerServerError error;
  EXPECT_EQ(Code(kroYnManagerIntGetServerError(0x10000001, &error)), 0x80550003);
  EXPECT_EQ(Code(kroYnManagerIntClearUsedFlag(0x10000001)), 0x80550003);
  EXPECT_EQ(Code(kroYnManagerIntSetTimeout(0x10000001, 1, 1, 1, 1, 1)), 0x80550003);
  EXPECT_EQ(CallEmpty(kroYnManagerIntOnlineId2YnId), 0x80550003);
}

int CountWorkers() {
  int count = 0;
  for (const auto& task : std::filesystem::directory_iterator("/proc/self/task")) {
    count += ReadFile(task.path() / "comm") == "KroYnMgrWorkerT\n";
  }
  return count;
}

TEST_F(ManagerTest, RefusesEveryCallBeforeItsStartAndAfterItsEndAndNullPointersInBetween) {
  MakeUsers(1);
  ExpectRefusalsOfNoManager();
  manager_.emplace();
  EXPECT_THAT(CallThoseThatNeedPointers(), testing::Each(0x80550003));
  EXPECT_EQ(Code(kroYnManagerHulInit()), 0x80550001);
  EXPECT_EQ(Code(kroYnManagerHulInitSyncUsers()), 0x80550001);
  const KroYnAgeRestriction restrictions[3] = {};
  EXPECT_EQ(_kroYnManagerIntSetContentRestriction(0, 3, restrictions), 0);
  EXPECT_TRUE(Eventually([] { return CountWorkers() == 5; }));
  EXPECT_EQ(kroYnManagerHulTerm(), 0);
  EXPECT_TRUE(Eventually([] { return CountWorkers() == 0; }));
  ExpectRefusalsOfNoManager();
}

TEST_F(ManagerTest, AStartThatFailsHalfWayLeavesNothingInTheWayOfTheNext) {
  MakeUsers(1);
  StartBelowManager();
  const int32_t pool = kroNetPoolCreate("test", 0x4000, 0);
  std::vector<int32_t> contexts;
  int32_t none_left;
  while ((none_left = kroHttpInit(pool, 0, 0x4000)) > 0) contexts.push_back(none_left);
  for (int free = 0; free < 5; ++free) {
    EXPECT_EQ(kroYnManagerHulInit(), none_left) << free;
    kroHttpTerm(contexts[free]);
  }
  manager_.emplace();
  for (const int32_t context : std::span(contexts).subspan(5)) kroHttpTerm(context);
  EXPECT_EQ(Fetch(0), TokenOf(0));
}

TEST_F(ManagerTest, TheFilesDecideTheFirstState) {
  MakeUsers(7, {{"UserAccountId[5]", "0"}});
  const auto file = [&](int user, const char* name) {
    return HomeOf(device_, kFirstUserId + user) / "yn" / name;
  };
  lab::Account elsewhere = Account(1), tokenless = Account(4);
  elsewhere.environment = "rc";
  Rewrite(1, elsewhere);
  std::filesystem::remove(file(2, "token.dat"));
  std::string lower = ReadFile(file(3, "token.dat"));
  std::transform(lower.begin() + 336, lower.end(), lower.begin() + 336, tolower);
  WriteFile(file(3, "token.dat"), lower);
  tokenless.refresh_token = "";
  Rewrite(4, tokenless);
  std::filesystem::remove(file(6, "account.dat"));

  const std::string output = CapturedOutput([&] { manager_.emplace(); });
  EXPECT_THAT(output, HasSubstr("[YnMgrUser\tT]SIGNED_IN user 0x10000001(Alice_00)\n"));
  EXPECT_THAT(output, HasSubstr("[YnMgrUser\tT]SIGNED_OUT user 0x10000002(Alice_01)\n"));
  EXPECT_THAT(output, HasSubstr("[YnMgrUser\tT]NOT_SIGNED_UP user 0x10000006\n"));
  const States kExpected[] = {kSignedIn,  kSignedOut,   kSignedOut, kSignedOut,
                              kSignedOut, kNotSignedUp, kSignedIn};
  for (int user = 0; user < 7; ++user) EXPECT_EQ(StatesOf(user), kExpected[user]) << user;

  EXPECT_EQ(Fetch(1), Failure(0x80550007)) << "another environment's account has no online id here";
  KroYnOnlineId id = {};
  EXPECT_EQ(Code(kroYnManagerHulGetOnlineId(kFirstUserId + 1, &id)), 0x80550006);
  EXPECT_EQ(Code(kroYnManagerHulGetOnlineId(kFirstUserId + 5, &id)), 0x8055000a);
  EXPECT_EQ(Code(kroYnManagerHulGetOnlineIdInternal(kFirstUserId + 5, &id)), 0x80559b08);

  // Without "account.dat" a user is nameless until the server has said who they are.
  ASSERT_EQ(kroYnManagerHulGetOnlineId(kFirstUserId + 6, &id), 0);
  EXPECT_STREQ(id.data, "");
  KroYnAccessToken token;
  KroYnIdToken id_token;
  EXPECT_EQ(kroYnManagerHulGetHulToken(kroYnManagerHulCreateRequest(), &id, &token, &id_token), 0);
  EXPECT_EQ(Cached(6), TokenOf(6));
}

TEST_F(ManagerTest, ListsTheUsersThatAFilterAccepts) {
  MakeUsers(4, {{"UserAccountId[3]", "0"}});
  manager_.emplace();
  ASSERT_EQ(kroYnManagerHulSignout(kFirstUserId + 1), 0);
  int32_t count = -1;
  for (const auto& [filter, expected] :
       {std::pair{0, 0}, {1, 0}, {3, 2}, {4, 1}, {8, 1}, {0x10, 0}, {-1, 4}}) {
    EXPECT_EQ(kroYnManagerHulGetUserNum(filter, &count), 0);
    EXPECT_EQ(count, expected) << filter;
  }

  KroYnManagerUserInfo list[2] = {};
  EXPECT_EQ(kroYnManagerHulGetUserList(3, list, 1, &count), 0);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(list[1].user_id, 0);
  EXPECT_EQ(kroYnManagerHulGetUserList(3, list, 2, &count), 0);
  EXPECT_EQ(list[1].user_id, kFirstUserId + 2);
  EXPECT_EQ(list[1].account_id, Account(2).id);
  EXPECT_STREQ(list[1].yn_id.handle.data, "Alice_02");

  EXPECT_EQ(kroYnManagerHulGetUserList(4, list, 2, &count), 0);
  EXPECT_EQ(count, 1);
  EXPECT_EQ(list[0].user_id, kFirstUserId + 1);
  EXPECT_EQ(list[0].state, 2);
  EXPECT_EQ(list[0].account_id, 0u);
  EXPECT_STREQ(list[0].yn_id.handle.data, "");

  KroYnSigninState state;
  EXPECT_EQ(Code(kroYnManagerHulGetSigninState(-1, &state)), 0x80550007);
}

TEST_F(ManagerTest, FindsAUserByEachOfTheirIds) {
  Start(3);
  const KroYnOnlineId id = Id(1);
  KroYnId yn_id;
  uint64_t account_id;
  KroYnMAccountId m_account_id;
  ASSERT_EQ(kroYnManagerHulOnlineId2YnId(&id, &yn_id), 0);
  ASSERT_EQ(kroYnManagerHulGetAccountId(&id, &account_id), 0);
  ASSERT_EQ(kroYnManagerHulGetMAccountId(&id, &m_account_id), 0);
  int32_t found[4] = {};
  kroYnManagerHulOnlineId2UserId(&id, &found[0]);
  kroYnManagerHulYnId2UserId(&yn_id, &found[1]);
  kroYnManagerHulAccountId2UserId(&account_id, &found[2]);
  kroYnManagerHulMAccountId2UserId(&m_account_id, &found[3]);
  EXPECT_THAT(found, testing::Each(kFirstUserId + 1));

  const KroYnOnlineId other_case = OnlineId("alice_01");
  const uint64_t no_account = 0;
  EXPECT_EQ(Code(kroYnManagerHulOnlineId2UserId(&other_case, found)), 0x80550007);
  EXPECT_EQ(Code(kroYnManagerHulAccountId2UserId(&no_account, found)), 0x80550007);
}

TEST_F(ManagerTest, LoggingInMakesAUserActive) {
  Start();
  const KroYnOnlineId id = Id(0);
  const auto checks = [&] {
    std::vector<uint32_t> results;
    for (int flags : {0, 1, 2, 4}) results.push_back(kroYnManagerHulCheckYnState(&id, flags));
    return results;
  };
  const auto change = [](auto how) {
    const UserCall user(*LoginSvc::GetInstance(), kFirstUserId);
    ((*user).*how)();
  };
  EXPECT_THAT(checks(), ElementsAre(0, 0x8055000c, 0x8055000c, 0x8055000c));
  change(&UserContext::Login);
  EXPECT_EQ(Fetch(0), TokenOf(0));
  EXPECT_EQ(StatesOf(0), kLoggedIn);
  EXPECT_THAT(checks(), testing::Each(0));
  change(&UserContext::Logout);
  EXPECT_EQ(StatesOf(0), kSignedIn);
  EXPECT_EQ(Cached(0), TokenOf(0));
  kroYnManagerHulSignout(kFirstUserId);
  EXPECT_THAT(checks(), ElementsAre(0, 0x8055000c, 0x80550006, 0x8055000c));
}

TEST_F(ManagerTest, ASynchronisationSignsOutWhoHasGoneAndEndsTheirCommands) {
  Start(2);
  const uint32_t idle = GetMemoryUse().now;
  server_.Hold();
  const int32_t request = kroYnManagerHulCreateRequest();
  auto fetched = FetchMeanwhile(request, 1);
  ASSERT_TRUE(server_.Await(kTokenPath));

  Inbox<int32_t> leaving;
  kroYnManagerHulAddBeforeSignoutCallback(
      -1, [](int32_t user_id, auto*, void* to) { static_cast<Inbox<int32_t>*>(to)->Put(user_id); },
      &leaving);
  const auto synchronise_with = [&](int users) {
    kroUserServiceTerminate();
    MakeUsers(users);
    kroKernelRyxInit();
    kroUserServiceInitialize(nullptr);
    EXPECT_EQ(kroYnManagerHulUpdateLocalUserState(), 0);
  };
  synchronise_with(1);
  EXPECT_THAT(leaving.Next(1), ElementsAre(kFirstUserId + 1));
  server_.Release();
  EXPECT_EQ(fetched.get(), Failure(0x80550007));
  kroYnManagerHulDeleteRequest(request);

  synchronise_with(2);
  EXPECT_TRUE(Eventually([&] { return Cached(1) == Failure(0x80559b03); }));
  EXPECT_TRUE(Eventually([&] { return GetMemoryUse().now == idle; }));
}

TEST_F(ManagerTest, ATokenThatCouldNotBeReadIsReadAgainUnlessItIsDamaged) {
  MakeUsers(3);
  const std::filesystem::path damaged = HomeOf(device_, kFirstUserId + 2) / "yn/token.dat";
  WriteFile(damaged, std::string(368, 'x'));
  StartBelowManager();
  int reads = 0;
  int reads_of_damaged = 0;
  const auto fail_at_first = [&](const SystemCall& call) {
    const std::filesystem::path file = call.File();
    if (file == damaged) ++reads_of_damaged;
    return file != damaged && file.filename() == "token.dat" && ++reads <= 3 ? EIO : 0;
  };
  InterceptCalls({SYS_read, SYS_pread64}, fail_at_first, [] {
    ASSERT_EQ(kroYnManagerHulInit(), 0);
    EXPECT_EQ(kroYnManagerHulInitSyncUsers(), 0);
    EXPECT_EQ(StatesOf(0), kSignedOut);
    EXPECT_TRUE(PassTimeUntil(1s, [] { return StatesOf(0) == kSignedIn; }));
    EXPECT_TRUE(PassTimeUntil(1s, [] { return StatesOf(1) == kSignedIn; }));
    EXPECT_EQ(Fetch(1), TokenOf(1));
    EXPECT_EQ(kroYnManagerHulTerm(), 0);
  });
  EXPECT_EQ(reads, 5);
  EXPECT_EQ(reads_of_damaged, 1);
}

TEST_F(ManagerTest, ASynchronisationMayBeAskedForUntilTheVeryEnd) {
  MakeUsers(1);
  for (int round = 0; round < 50; ++round) {
    manager_.emplace();
    const auto ask = [] {
      while (Code(kroYnManagerHulUpdateLocalUserState()) != 0x80550002) continue;
    };
    const std::jthread first(ask), second(ask), third(ask);
    manager_.reset();
  }
}

class CallbacksTest : public testing::Test {
 protected:
  CallbacksTest() { _kroYnManagerCreateMemoryFromKernel(0, 0x2c000, "test"); }
  ~CallbacksTest() override {
    callbacks_.Term();
    _kroYnManagerDestroyMemory(0);
  }

  static void Note(int32_t user_id, KroYnSigninState, void* test) {
    static_cast<CallbacksTest*>(test)->heard_.push_back(user_id);
  }

  HulCbMgr callbacks_;
  std::vector<int32_t> heard_;
};

TEST_F(CallbacksTest, ATableHasThirtyTwoPlacesAndTheFirstFreeOneIsTaken) {
  auto& table = callbacks_.signin_state;
  for (int id = 1; id <= 32; ++id) EXPECT_EQ(table.Add({}, Note, this), id);
  EXPECT_EQ(Code(table.Add({}, Note, this)), 0x80559b04);
  EXPECT_EQ(table.Remove(5), 0);
  for (const int id : {0, 5, 33}) EXPECT_EQ(Code(table.Remove(id)), 0x80550003);
  EXPECT_EQ(table.Add({}, Note, this), 5);
}

TEST_F(CallbacksTest, AFullQueueLosesItsOldestEvent) {
  callbacks_.signin_state.Add({}, Note, this);
  EXPECT_EQ(CapturedOutput([&] {
              for (int i = 0; i < 257; ++i) callbacks_.EnqueueEvent({StateEvent::kSigninState, i});
            }),
            "[YnMgrHulCbMgr\t] EnqueueEvent() Event queue overflow. num = 256\n");
  callbacks_.NotifyEvents();
  ASSERT_EQ(heard_.size(), 256u);
  EXPECT_EQ(heard_.front(), 1);
  EXPECT_EQ(heard_.back(), 256);
}

TEST_F(CallbacksTest, WhatACallbackQueuesOrAddsWaitsForTheNextDelivery) {
  static auto& callbacks = callbacks_;
  const auto meddle = [](int32_t, KroYnSigninState, void* test) {
    callbacks.signin_state.Remove(1);
    callbacks.signin_state.Add({.user_id = 2}, Note, test);
    callbacks.signin_state.Add({.user_id = 1}, Note, test);
    callbacks.EnqueueEvent({StateEvent::kSigninState, 2});
  };
  callbacks_.signin_state.Add({}, meddle, this);
  callbacks_.EnqueueEvent({StateEvent::kSigninState, 1});
  callbacks_.NotifyEvents();
  EXPECT_THAT(heard_, ElementsAre());
  callbacks_.NotifyEvents();
  EXPECT_THAT(heard_, ElementsAre(2));
}

}  // namespace
}  // namespace KroYnManager
