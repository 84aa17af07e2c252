// How the push client recovers from faults of servers and networks, and from a full heap.
#include <random>

#include "support/system_calls.h"
#include "yn_push/service/push_client_fixture.h"

namespace kro::yn::push {
namespace {

uint32_t HeapInUse() {
  uint32_t stat[3] = {};
  kroYnPushMemoryGetStat(stat);
  return stat[2];
}

class SilentServerTest : public PushClientTest, public testing::WithParamInterface<const char*> {};

TEST_P(SilentServerTest, IsGivenUpAfterTwoMinutes) {
  service_->Misbehave(GetParam(), "silence");
  Start();
  ASSERT_EQ(service_->Await(GetParam()).size(), 1u);
  EXPECT_TRUE(ComesAfter(121s, GetParam()));
  EXPECT_EQ(output_.Count("(code=8055a012)"), 1u);
}

INSTANTIATE_TEST_SUITE_P(, SilentServerTest, testing::Values("token", "base", "server", "channel"),
                         [](const auto& step) { return step.param; });

TEST_F(PushClientTest, NoticesThatARouterHasForgottenTheChannel) {
  Connect();
  Heard();
  service_->ForgetChannel();
  ASSERT_TRUE(PassTimeUntil(1s, [&] { return output_.Count(kDisconnected) == 1; }));
  EXPECT_EQ(service_->Await("bind", 2).size(), 2u);
}

TEST_F(PushClientTest, LeavesAServerThatAcceptsNoRequestAndGivesTheNextOneMoreTime) {
  service_->Answer("bind", 0,
                   R"({"method":1001,"tranId":"$tranId","returnCode":5,"retryInterval":0})");
  Connect();
  size_t session = 1;
  for (const int attempts : {2, 4}) {
    for (int attempt = 1; attempt < attempts; ++attempt) ASSERT_TRUE(BindsAgainAfterSilence());
    EXPECT_EQ(Count("channel"), session);
    Heard();
    ASSERT_TRUE(AwaitTimedWait(30s, 90s));
    platform::PassTime(90s);
    ASSERT_TRUE(AwaitsRetry(session));
    EXPECT_EQ(output_.Count("YnPush Disconnected. (code=8055a012)"), session);
    const size_t binds = Count("bind");
    service_->Misbehave("bind", "silence");
    platform::PassTime(2s);
    EXPECT_EQ(service_->Await("bind", binds + 1).size(), binds + 1);
    EXPECT_EQ(Count("channel"), ++session);
  }
}

TEST_F(PushClientTest, StaysWithAServerThatAnswersAnotherUser) {
  device_.SignIn({Anna(), Ben()});
  service_->Misbehave("bind/Ben", "silence");
  Connect();
  for (int silence = 1; silence <= 5; ++silence) ASSERT_TRUE(BindsAgainAfterSilence());
  EXPECT_EQ(Count("channel"), 1u);
}

TEST_F(PushClientTest, TriesAgainAtOnceAndThenAsTheServerSays) {
  const auto refuse = [&](uint32_t seconds) {
    service_->Answer(
        "server", 503,
        R"({"error":{"code":1234,"message":"m","retryInterval":)" + std::to_string(seconds) + "}}");
  };
  refuse(500);
  Start();
  ASSERT_TRUE(AwaitsRetry(1));
  service_->Await("server", 2);
  ASSERT_TRUE(AwaitsRetry(2)) << "within half a minute";
  EXPECT_EQ(output_.Count("YnPush Disconnected. (code=820004d2)\n"), 2u);

  service_->Answer("server", 503, "{}");
  ASSERT_TRUE(ComesAfter(500s, "server"));
  ASSERT_TRUE(AwaitsRetry(3));
  refuse(UINT32_MAX);
  ASSERT_TRUE(ComesAfter(500s, "server")) << "the last interval holds";
  ASSERT_TRUE(AwaitsRetry(4));
  service_->Behave();
  ASSERT_TRUE(ComesAfter(1h, "bind")) << "no interval is longer";
  Heard();

  service_->Answer("server", 503, "{}");
  service_->CloseChannel();
  ASSERT_TRUE(AwaitsRetry(6));
  EXPECT_EQ(output_.Count("(code=8055a029)\n"), 1u);
  EXPECT_EQ(output_.Count("(code=82f001f7)\n"), 2u);
  EXPECT_TRUE(ComesAfter(60s, "server")) << "a session has made it forget the interval";
}

// The update list comes over plain HTTP, so anybody between the server and the console may have
// written it.
TEST_F(PushClientTest, ConnectsAfterAnUpdateListThatLocksEverybodyOut) {
  service_->Answer(
      "list", 200,
      R"(<update_data_list><region id="eu"><force_update><system level0_system_version=)"
      R"("99.000.000" level1_system_version="99.000.000"/></force_update><system_vog version=)"
      R"("99.000.000"><update_data><image size="1">http://a/p</image></update_data></system_vog>)"
      "</region></update_data_list>");
  Start();
  ASSERT_TRUE(AwaitsRetry(1));
  EXPECT_EQ(Count("token"), 0u);
  service_->Behave();
  platform::PassTime(2s);
  EXPECT_EQ(service_->Await("bind").size(), 1u);
}

// While a server is being repaired, a gateway may answer in its place.
TEST_F(PushClientTest, AnAttemptDoesNotFollowTheRedirectsOfTheLastOne) {
  Connect();
  for (const std::string name : {"base", "server"}) {
    SCOPED_TRACE(name);
    const size_t binds = Count("bind"), redirected = Count("/closed");
    service_->Answer(name, 301, "");
    service_->AddHeader(name, "Location", "https://gateway.online.lab/closed");
    service_->CutChannel();
    ASSERT_TRUE(RetriesUntil([&] { return Count("/closed") > redirected; }));
    service_->Behave();
    EXPECT_TRUE(RetriesUntil([&] { return Count("bind") > binds; }));
  }
}

TEST_F(PushClientTest, BindsAgainAsTheServerSays) {
  const auto answer = [&](const std::string& members) {
    service_->Answer("bind", 0, R"({"method":1001,)" + members + "}");
  };
  answer(R"("tranId":"$tranId","returnCode":5,"retryInterval":4294967295)");
  Connect();
  Heard();
  answer(R"("tranId":"kx9-99","returnCode":0)");
  ASSERT_TRUE(ComesAfter(1h, "bind")) << "no interval is longer";
  answer(R"("tranId":"$tranId","returnCode":5,"retryInterval":200)");
  ASSERT_TRUE(ComesAfter(60s, "bind")) << "its time-out";
  Heard();
  answer(R"("tranId":"$tranId","returnCode":2102273)");
  ASSERT_TRUE(ComesAfter(200s, "bind"));
  EXPECT_THAT(service_->Requests("bind").back().body, HasSubstr("kx9-4"));
  Heard();
  LetPass(1h);
  AwaitSender();
  EXPECT_EQ(Count("bind"), 4u) << "already bound is bound";
  EXPECT_EQ(Count("channel"), 1u);
}

TEST_F(PushClientTest, ADropIsNoRefusalUnlessEachBindBringsOne) {
  service_->Misbehave("bind", "silence");
  Connect();
  service_->CutChannel();
  ASSERT_TRUE(AwaitsRetry(1));
  platform::PassTime(2s);
  ASSERT_EQ(service_->Await("bind", 2).size(), 2u) << "at once";
  service_->CutChannel();
  ASSERT_TRUE(AwaitsRetry(2));
  platform::PassTime(3s);
  ASSERT_TRUE(Eventually([] { return ctl().GetState() == Ctl::STATE_ESTABLISHED; }));
  AwaitSender();
  EXPECT_EQ(Count("bind"), 2u) << "the third one waits";
  service_->Behave();
  EXPECT_TRUE(ComesAfter(60s, "bind"));
}

TEST_F(PushClientTest, ARefusedTokenIsReplacedForTheNextAttempt) {
  Connect();
  const struct {
    std::string name;
    int status;
  } refusals[] = {{"bind", 0}, {"base", 401}, {"server", 403}, {"channel", 401}};
  for (const auto& refusal : refusals) {
    const std::string& name = refusal.name;
    SCOPED_TRACE(name);
    Heard();
    LetPass(1min);
    const size_t asked = Count(name);
    const size_t tokens = Count("token");
    service_->Answer(name, refusal.status,
                     R"({"method":1001,"tranId":"$tranId","returnCode":2102280})");
    service_->CutChannel();
    ASSERT_TRUE(RetriesUntil([&] { return Count(name) > asked; }));
    service_->Behave();
    const size_t binds = Count("bind");
    ASSERT_TRUE(PassTimeUntil(1s, [&] { return Count("bind") > binds; }));
    EXPECT_EQ(Count("token"), tokens + 1);
  }
}

TEST_F(PushClientTest, NamesAUserWhomTheServerRefuses) {
  service_->Answer("bind", 0, R"({"method":1001,"tranId":"$tranId","returnCode":2102280})");
  Connect();
  EXPECT_TRUE(output_.Shows("YnPush Request for Anna failed. (code=82201408)\n"));
}

TEST_F(PushClientTest, RepeatsARequestForWhichItGotNoToken) {
  Connect();
  Heard();
  LetPass(1h);
  service_->Misbehave("token", "status-500");
  LogInAnna();
  ASSERT_TRUE(output_.Shows("YnPush Request for Anna failed"));
  service_->Behave();
  EXPECT_TRUE(ComesAfter(60s, "status"));
  EXPECT_EQ(Count("channel"), 1u);
}

TEST_F(PushClientTest, PausesForASecondAfterEachRefusal) {
  service_->Answer("bind", 0,
                   R"({"method":1001,"tranId":"$tranId","returnCode":5,"retryInterval":1})");
  Connect();
  const platform::Deadline start = platform::Now();
  ASSERT_TRUE(PassTimeUntil(20ms, [&] { return Count("bind") >= 4; }));
  EXPECT_GE(platform::Now() - start, 2s);
}

// The access token has expired, and the service that issues the next one doesn't answer.
TEST_F(PushClientTest, HearsAndNoticesADropWhileItWaitsForAToken) {
  Connect();
  Heard();
  LetPass(1h);
  service_->Misbehave("token", "silence");
  LogInAnna();
  ASSERT_EQ(service_->Await("token", 2).size(), 2u);
  Listen("heard", "a", KRO_YN_PUSH_MATCH_EXACT);
  service_->Push("a");
  EXPECT_THAT(Heard(), ElementsAre("heard a - -"));

  service_->CutChannel();
  ASSERT_TRUE(AwaitsRetry(1));
  service_->Behave();
  platform::PassTime(2s);
  EXPECT_EQ(service_->Await("bind", 2).size(), 2u);
}

TEST_F(PushClientTest, ComesBackAtOnceFromEveryDropAndFloodWithTheSameHeap) {
  const char* const asked = getenv("RYX_ROUNDS");
  const size_t rounds = asked ? atoi(asked) : 30;
  std::string strangers;
  for (int i = 0; i < 20; ++i) strangers += "ghost" + std::to_string(i) + ",";
  service_->AddHeader("channel", "X-YN-ACTIVE", strangers);
  service_->AddHeader("channel", "X-YN-SLEEP", strangers + "Anna");
  Start();
  std::mt19937 random;
  uint32_t in_use = 0;
  for (size_t round = 1; round <= rounds; ++round) {
    ASSERT_TRUE(output_.Shows(kEstablished, round));
    std::this_thread::sleep_for(random() % 2 * (random() % 5000) * 1us);
    if (round % 10 == 5) service_->Send(Notification("flood"), 500);
    service_->CutChannel();
    ASSERT_TRUE(AwaitsRetry(round));
    if (round == 10) in_use = HeapInUse();
    if (round == rounds) break;
    platform::PassTime(90s);
  }
  EXPECT_EQ(HeapInUse(), in_use);
}

TEST_F(PushClientTest, ADropUnderItsFirstRequestsIsNoReasonToWaitAMinute) {
  static std::atomic<bool> held = true;
  Init();
  int32_t id;
  ctl().RegisterPresenceChangedCallback(
      [](const KroYnOnlineId*, KroYnPushUserPresence, void*) {
        heard_.Put("held");
        Eventually([] { return !held; });
      },
      nullptr, &id);
  service_->AddHeader("channel", "X-YN-ACTIVE", "Anna,ghost");
  Start();
  heard_.Next(1);
  service_->CutChannel();
  ASSERT_TRUE(output_.Shows(kDisconnected));
  held = false;
  EXPECT_TRUE(output_.Shows(kEstablished, 2));
}

// The control thread is held in a presence callback while a hundred results fill its queue. When it
// continues, its next step is to stop the session, whose thread is waiting for room.
TEST_F(PushClientTest, StopsASessionThatWaitsForTheControlThread) {
  static std::atomic<bool> held = true;
  Init();
  int32_t id;
  ctl().RegisterPresenceChangedCallback(
      [](const KroYnOnlineId*, KroYnPushUserPresence presence, void*) {
        if (presence != KRO_YN_PUSH_USER_PRESENCE_ONLINE) return;
        for (int i = 0; i < 100; ++i) {
          EXPECT_EQ(ctl().SendPacket(Message(1, KRO_YN_PUSH_QUERY_TYPE_NONE),
                                     Request::TYPE_REQUEST_TRANSACTION),
                    0);
        }
        Eventually([] { return !held; });
      },
      nullptr, &id);
  LogInAnna();
  Start();
  ASSERT_EQ(service_->Await("message", 100).size(), 100u);
  lab::Run("ip -n world link set srv0 down");
  ASSERT_TRUE(output_.Shows("network error"));
  platform::PassTime(60s);
  AwaitTimedWait(40ms, 50ms);  // the session's thread waits for room
  held = false;
  ASSERT_TRUE(AwaitsRetry(1));
  lab::Run("ip -n world link set srv0 up");
  EXPECT_TRUE(output_.Shows(kEstablished, 2));
}

TEST_F(PushClientTest, EndsASessionThatIsHandingOnAFlood) {
  static std::atomic<bool> held = true;
  Connect();
  int32_t id;
  kroYnPushHulRegisterNotificationPacketCallback(
      "", KRO_YN_PUSH_MATCH_PREFIX,
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnPushDataType*, const char*,
         uint32_t, void*) {
        heard_.Put("held");
        Eventually([] { return !held; });
      },
      nullptr, &id);
  service_->Send(Notification("flood"), 200);
  heard_.Next(1);
  std::jthread release([] {
    Eventually([] { return ctl().GetState() == Ctl::STATE_STOPPING; });
    held = false;
  });
  EXPECT_EQ(kroYnPushCoreStop(), 0);
  EXPECT_EQ(output_.Count(kDisconnected), 1u);
}

// The parameter is the number of a system call.
class FailedCallTest : public PushClientTest, public testing::WithParamInterface<uint32_t> {};

TEST_P(FailedCallTest, IsBoundAgainWhicheverOneFails) {
  std::atomic<int> calls_before_failure = 0;
  const auto judge = [&](const SystemCall&) {
    return calls_before_failure > 0 && --calls_before_failure == 0 ? EMFILE : 0;
  };
  InterceptCalls({GetParam()}, judge, [&] {
    Connect();
    for (int call = 1; calls_before_failure == 0; ++call) {
      Heard();
      const size_t before = Count("bind");
      service_->CutChannel();
      calls_before_failure = call;  // in the next attempt, which starts a second later
      ASSERT_TRUE(RetriesUntil([&] { return Count("bind") > before; })) << call;
    }
  });
}

INSTANTIATE_TEST_SUITE_P(, FailedCallTest,
                         testing::Values(SYS_socket, SYS_connect, SYS_epoll_create1, SYS_eventfd2));

TEST_F(PushClientTest, GetsOverAFullHeap) {
  Connect();
  Heard();
  service_->Misbehave("server", "status-500");
  service_->CutChannel();
  ASSERT_TRUE(AwaitsRetry(2)) << "the next attempt is a minute away";
  service_->Behave();

  // Before each attempt a little memory is freed, so that each one gets a little further.
  std::vector<void*> taken;
  while (void* block = _kroYnPushMallocImpl(512)) taken.push_back(block);
  while (Count("bind") < 2 && !taken.empty()) {
    for (int i = 0; i < 4 && !taken.empty(); ++i, taken.pop_back())
      _kroYnPushFreeImpl(taken.back());
    // Either the attempt fails, or it succeeds and only the request finds no memory.
    const size_t failed = output_.Count("YnPush Request for Anna failed");
    LetPass(90s);
    ASSERT_TRUE(Eventually([&] {
      return ctl().GetState() == Ctl::STATE_RUNNING || Count("bind") >= 2 ||
             output_.Count("YnPush Request for Anna failed") > failed;
    }));
  }
  for (void* block : taken) _kroYnPushFreeImpl(block);
  EXPECT_TRUE(RetriesUntil([&] { return Count("bind") >= 2; }));
  EXPECT_GT(output_.Count("(code=8055a004)"), 0u);
}

}  // namespace
}  // namespace kro::yn::push
