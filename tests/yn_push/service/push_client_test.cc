// The push client with the real network control and account manager, against the lab's service.
#include <gmock/gmock.h>
#include <unistd.h>

#include <random>
#include <thread>

#include "lab/ca_list.h"
#include "lab/network_lab.h"
#include "net/module/net_module.h"
#include "net/netctl/netctl.h"
#include "support/code.h"
#include "support/eventually.h"
#include "support/inbox.h"
#include "support/online_device.h"
#include "system/kernel/process.h"
#include "system/power_control/power_control.h"
#include "system/user_service/user_service.h"
#include "updater/core/upsrv.h"
#include "yn/ynext/memory/heap.h"
#include "yn_manager/service/users/login_service.h"
#include "yn_push/service/dispatcher.h"

namespace kro::yn::push {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

constexpr KroYnOnlineId kAnna = {"Anna", 0, {}};
constexpr KroYnOnlineId kBen = {"Ben", 0, {}};
constexpr char kEstablished[] = "YnPush Established.\n";
constexpr char kDisconnected[] = "YnPush Disconnected. (code=";
const std::string kAuth =
    R"("auth":{"accessToken":")" + std::string(lab::kAnnasAccessToken) + "\"}";
const std::string kToAnna = R"("to":{"accountId":1,"onlineId":"Anna"})";
const std::string kFromCarl =
    R"("from":{"accountId":3,"onlineId":"Carl","opt":"abgb","platform":"KX9"})";

std::string Notification(const std::string& type, const std::string& members = kToAnna) {
  return R"({"method":3001,"dataType":")" + type + "\"," + members + "}";
}

std::string Hex(int32_t result) { return (std::ostringstream() << std::hex << result).str(); }

uint32_t HeapInUse() {
  uint32_t stat[3] = {};
  kroYnPushMemoryGetStat(stat);
  return stat[2];
}

// Standard output, which can be read while others write. It is passed on at the end.
class Output {
 public:
  explicit Output(std::filesystem::path file) : file_(std::move(file)) {
    fflush(stdout);
    const base::Descriptor opened(open(file_.c_str(), O_WRONLY | O_CREAT | O_APPEND, 0600));
    dup2(opened.get(), STDOUT_FILENO);
  }
  ~Output() {
    const std::string all = text();
    dup2(original_.get(), STDOUT_FILENO);
    fputs(all.c_str(), stdout);
  }

  std::string text() const {
    fflush(stdout);
    return ReadFile(file_);
  }
  size_t Count(const std::string& part) const {
    const std::string all = text();
    size_t count = 0;
    for (size_t at = 0; (at = all.find(part, at)) != all.npos; at += part.size()) ++count;
    return count;
  }
  bool Shows(const std::string& part, size_t times = 1) const {
    return Eventually([&] { return Count(part) >= times; });
  }

 private:
  const std::filesystem::path file_;
  const base::Descriptor original_{dup(STDOUT_FILENO)};
};

class PushClientTest : public testing::Test {
 protected:
  // In the order of the process.
  void Init() {
    ASSERT_EQ(kroKernelRyxInit(), 0);
    ASSERT_EQ(PowerControl::Init(), 0);
    ASSERT_EQ(kroUserServiceInitialize(nullptr), 0);
    ASSERT_EQ(netInit(), 0);
    ASSERT_EQ(kroUpsrvInitializeInt(nullptr), 0);
    ASSERT_EQ(kroYnArchInit(), 0);
    ASSERT_EQ(kroYnManagerHulInit(), 0);
    ASSERT_EQ(kroYnPushCoreInit(), 0);
    ASSERT_EQ(kroYnPushServiceInit(), 0);
    ASSERT_EQ(kroYnManagerHulInitSyncUsers(), 0);
  }
  void Start() {
    if (Ctl::GetInstance() == nullptr) Init();
    ASSERT_EQ(kroYnPushCoreStart(), 0);
  }
  void Connect() {
    Start();
    ASSERT_EQ(service_->Await("bind").size(), 1u);
  }

  void TearDown() override {
    EXPECT_EQ(kroYnPushCoreStop(), 0);
    EXPECT_EQ(kroYnPushServiceTerm(), 0);
    EXPECT_EQ(kroYnPushCoreTerm(), 0);
    kroYnManagerHulTerm();
    kroUpsrvTerminateInt();
    netTerm();
    EXPECT_EQ(output_.Count("-token-of-"), 0u);
  }

  static Ctl& ctl() { return *Ctl::GetInstance(); }
  size_t Count(const std::string& name) { return service_->Requests(name).size(); }

  // Until that many sessions have ended, and the reconnect timer runs.
  bool AwaitsRetry(size_t ended) {
    return output_.Shows(kDisconnected, ended) &&
           Eventually([] { return ctl().GetState() == Ctl::STATE_RUNNING; });
  }

  // Whether the next request of that name comes when `delay` has passed, and not half a minute
  // sooner. That much is left for a slow machine.
  testing::AssertionResult ComesAfter(std::chrono::seconds delay, const std::string& name) {
    const size_t before = Count(name);
    const auto early = std::max(delay - 30s, 0s);
    if (early > 0s) {
      platform::PassTime(early);
      Settle();
      if (Count(name) != before) return testing::AssertionFailure() << name << " came too early";
    }
    platform::PassTime(delay - early);
    if (service_->Await(name, before + 1).size() > before) return testing::AssertionSuccess();
    return testing::AssertionFailure() << name << " did not come";
  }
  // Moves the time only between attempts, whose limits would otherwise run out.
  static bool RetriesUntil(const std::function<bool()>& condition) {
    return Eventually([&] {
      if (ctl().GetState() == Ctl::STATE_RUNNING) platform::PassTime(10s);
      return condition();
    });
  }
  // Gives what should not happen its chance.
  static void Settle() { std::this_thread::sleep_for(100ms); }

  // Notifications are put into `heard_` as "NAME TYPE FROM DATA".
  int32_t Listen(const char* name, const char* type, uint32_t flags) {
    int32_t id = 0;
    const int32_t result = kroYnPushHulRegisterNotificationPacketCallback(
        type, flags,
        [](const KroYnPushAddress*, const KroYnPushAddress* from, const KroYnPushDataType* heard,
           const char* data, uint32_t length, void* who) {
          heard_.Put(std::string(static_cast<char*>(who)) + " " + heard->data + " " +
                     (from ? from->onlineId.data : "-") + " " + Payload(data, length));
        },
        const_cast<char*>(name), &id);
    return result < 0 ? result : id;
  }
  static std::string Payload(const char* data, uint32_t length) {
    EXPECT_EQ(length, data ? strlen(data) : 0);
    return data ? data : "-";
  }
  // What has been heard when all that the service has sent by now has been routed.
  std::vector<std::string> Heard() {
    const int32_t id = Listen("", "end", KRO_YN_PUSH_MATCH_EXACT);
    service_->Push("end");
    std::vector<std::string> all;
    for (std::vector<std::string> next;
         !(next = heard_.Next(1)).empty() && next[0] != " end - -";) {
      all.push_back(next[0]);
    }
    kroYnPushHulUnregisterNotificationPacketCallback(id);
    return all;
  }

  static void LogInAnna() {
    KroYnManager::LoginSvc::GetInstance()->WithUser(kAnna, KroYnManager::Gate::kSignedIn,
                                                    [](KroYnManager::UserContext& user) {
                                                      user.Login();
                                                      return 0;
                                                    });
  }
  int32_t SetPresenceOnline(const KroYnOnlineId& user) {
    int32_t id = 0;
    const auto callback = [](const KroYnOnlineId* who, int32_t, int32_t result, void*) {
      heard_.Put(who->data + (" " + Hex(result)));
    };
    EXPECT_EQ(ctl().SetPresenceOnline(user, callback, nullptr, &id), 0);
    return id;
  }

  static IntrusivePtr<PushPacket> Message(int32_t packet_type, KroYnPushQueryType query,
                                          const KroYnOnlineId& user = kAnna) {
    const JsonValue data(kroYnPushMemoryGetAllocator(), JsonValue::TYPE_OBJECT);
    IntrusivePtr<PushPacket> packet;
    PushPacket::CreateCommunicationPacket(&packet, user, packet_type, "t", false, query,
                                          KRO_YN_PUSH_ERROR_SOURCE_NONE, kBen, 3, nullptr, &data);
    return packet;
  }

  static inline Inbox<std::string> heard_;
  OnlineDevice device_;
  Output output_{device_.folder() / "output"};
  std::optional<lab::OnlineService> service_{std::in_place};
};

// Connecting

TEST_F(PushClientTest, FindsTheServerAndBindsTheUser) {
  service_->Answer("base", 200, R"({"url":"https://there.online.lab/p//"})");
  service_->Answer("server", 200, R"({"fqdn":"socket.online.lab"})");
  Connect();
  std::vector<lab::OnlineService::Request> road = service_->Requests();
  ASSERT_GE(road.size(), 4u);
  road.erase(road.begin(), road.end() - 4);
  EXPECT_EQ(road[0].target,
            "GET https://base.yn.online.lab/asm/v1/apps/me/baseUrls/pushNotification");
  EXPECT_EQ(road[1].target, "GET https://there.online.lab/p/yn/serveraddr?version=1.1");
  EXPECT_THAT(road[2].target, testing::StartsWith("GET https://socket.online.lab"));
  for (int i = 0; i < 3; ++i) EXPECT_THAT(road[i].headers, HasSubstr(lab::kAnnasAccessToken));
  EXPECT_EQ(road[3].body,
            R"({"version":"1.1","method":1001,"onlineId":"Anna","guest":false,"tranId":"kx9-1",)" +
                kAuth + "}");
  EXPECT_THAT(Heard(), IsEmpty());
  EXPECT_EQ(output_.Count(kEstablished), 1u);

  platform::PassTime(1h);
  Settle();
  EXPECT_EQ(Count("bind"), 1u);
  EXPECT_EQ(output_.Count("PRESENCE"), 0u);
  EXPECT_EQ(ctl().GetState(), Ctl::STATE_ESTABLISHED);
}

TEST_F(PushClientTest, PutsAnActiveUserToSleep) {
  service_->AddHeader("channel", "X-YN-ACTIVE", "Anna");
  Start();
  ASSERT_TRUE(
      output_.Shows("\n*** PRESENCE ONLINE (Anna) ***\n\n"
                    "\n*** PRESENCE OFFLINE (Anna) ***\n\n"));
  EXPECT_EQ(service_->Requests("status").at(0).body,
            R"({"version":"1.1","method":1003,"onlineId":"Anna","status":"sleep",)"
            R"("tranId":"kx9-1",)" +
                kAuth + "}");
  EXPECT_EQ(Count("bind"), 0u);
}

TEST_F(PushClientTest, UnbindsAStrangerAndLeavesASleepingUserAlone) {
  service_->AddHeader("channel", "X-YN-ACTIVE", "ghost");
  service_->AddHeader("channel", "X-YN-SLEEP", "Anna");
  Start();
  EXPECT_EQ(service_->Await("unbind").at(0).body,
            R"({"version":"1.1","method":1002,"onlineId":"ghost","tranId":"kx9-1"})");
  platform::PassTime(2min);
  Settle();
  EXPECT_EQ(service_->Requests().back().name, "unbind");
  EXPECT_EQ(Count("unbind"), 1u);
}

TEST_F(PushClientTest, BindsEveryUserAndUnbindsOneWhoSignsOut) {
  device_.SignIn({Anna(), Ben()});
  Start();
  EXPECT_THAT(service_->Await("bind", 2).at(1).body, HasSubstr(lab::kBensAccessToken));
  kroYnManagerHulSignout(0x10000002);
  EXPECT_THAT(service_->Await("unbind").at(0).body, HasSubstr(R"("onlineId":"Ben")"));
  EXPECT_EQ(Count("channel"), 1u);
}

TEST_F(PushClientTest, AsksNothingWithoutAUser) {
  std::filesystem::remove_all(device_.user_partition() / "home");
  Start();
  ASSERT_TRUE(output_.Shows("network ready"));
  platform::PassTime(2min);
  Settle();
  EXPECT_THAT(service_->Requests(), IsEmpty());
  EXPECT_EQ(output_.Count(kDisconnected), 0u);
}

// Nobody moves the time, so it is the address that brings the attempt, and not the timer.
TEST_F(PushClientTest, FollowsTheCable) {
  lab::Run("ip -n world link set srv0 down");
  Start();
  Settle();
  EXPECT_EQ(output_.Count(kDisconnected), 0u);
  lab::Run("ip -n world link set srv0 up");
  ASSERT_EQ(service_->Await("bind").size(), 1u);
  Heard();

  lab::Run("ip -n world link set srv0 down");
  ASSERT_TRUE(AwaitsRetry(1));
  service_->Misbehave("server", "silence");
  lab::Run("ip -n world link set srv0 up");
  ASSERT_EQ(service_->Await("server", 2).size(), 2u);

  lab::Run("ip -n world link set srv0 down");
  ASSERT_TRUE(AwaitsRetry(2)) << "a lookup that waits ends too";
  service_->Behave();
  lab::Run("ip -n world link set srv0 up");
  EXPECT_EQ(service_->Await("bind", 2).size(), 2u);
}

// The address outlives a lost Wi-Fi link, so no new one announces the link's return.
TEST_F(PushClientTest, TriesAtOnceWhenTheWifiLinkIsBack) {
  MakeSignedInDevice(device_, {Anna()}, {{"NetworkDevice", "1"}, {"AccessPointEnabled", "0"}});
  service_->Misbehave("server", "status-500");
  Start();
  ASSERT_TRUE(AwaitsRetry(1));
  platform::PassTime(1s);
  ASSERT_TRUE(AwaitsRetry(2)) << "the quick attempt is spent";
  service_->Behave();

  lab::Run("ip -n world link set ap0 down");
  ASSERT_TRUE(Eventually([] {
    int32_t state;
    return kroNetCtlGetStateHul(&state) == 0 && state != KRO_NET_CTL_STATE_IPOBTAINED;
  }));
  lab::Run("ip -n world link set ap0 up");
  EXPECT_EQ(service_->Await("bind").size(), 1u);
}

TEST_F(PushClientTest, TellsAFalseServerNothing) {
  Connect();
  const lab::Credential listed = lab::ListedAuthority(0);
  const lab::Credential unlisted =
      lab::MakeCertificate({.name = "Other", .is_authority = true, .key = listed.key});
  for (const auto& [issuer, host] :
       {std::pair(&listed, "*.elsewhere.lab"), std::pair(&unlisted, "*.yn.online.lab")}) {
    lab::WriteCredential(
        lab::MakeCertificate(
            {.name = host, .issuer = issuer, .host_names = {host}, .key = listed.key}),
        device_.folder() / "false");
    service_.emplace(device_.folder() / "false");
    const size_t ended = output_.Count(kDisconnected);
    ASSERT_TRUE(RetriesUntil([&] { return output_.Count(kDisconnected) >= ended + 3; }));
    EXPECT_THAT(service_->Requests(), IsEmpty()) << host;
  }
  service_.emplace();
  EXPECT_TRUE(RetriesUntil([&] { return Count("channel") > 0; }));
}

// Trying again

TEST_F(PushClientTest, GivesUpAHandshakeThatIsNeverAnswered) {
  service_->Misbehave("channel", "silence");
  Start();
  ASSERT_EQ(service_->Await("channel").size(), 1u);
  EXPECT_TRUE(ComesAfter(121s, "channel"));
  EXPECT_EQ(output_.Count("(code=8055a012)"), 1u);
}

TEST_F(PushClientTest, TriesAgainAtOnceAndThenAsTheServerSays) {
  const auto refuse = [&](int seconds) {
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
  refuse(4295);
  ASSERT_TRUE(ComesAfter(500s, "server")) << "the last interval holds";
  ASSERT_TRUE(AwaitsRetry(4));
  service_->Behave();
  ASSERT_TRUE(ComesAfter(4295s, "bind"));
  Heard();

  service_->Answer("server", 503, "{}");
  service_->CloseChannel();
  ASSERT_TRUE(AwaitsRetry(6));
  EXPECT_EQ(output_.Count("(code=8055a029)\n"), 1u);
  EXPECT_EQ(output_.Count("(code=82f001f7)\n"), 2u);
  EXPECT_TRUE(ComesAfter(60s, "server")) << "a session has made it forget the interval";
}

TEST_F(PushClientTest, BindsAgainAsTheServerSays) {
  const auto answer = [&](const std::string& members) {
    service_->Answer("bind", 0, R"({"method":1001,)" + members + "}");
  };
  answer(R"("tranId":"$tranId","returnCode":5,"retryInterval":3600)");
  Connect();
  Heard();
  answer(R"("tranId":"kx9-99","returnCode":0)");
  ASSERT_TRUE(ComesAfter(3600s, "bind"));
  answer(R"("tranId":"$tranId","returnCode":5,"retryInterval":200)");
  ASSERT_TRUE(ComesAfter(60s, "bind")) << "its time-out";
  Heard();
  answer(R"("tranId":"$tranId","returnCode":2102273)");
  ASSERT_TRUE(ComesAfter(200s, "bind"));
  EXPECT_THAT(service_->Requests("bind").back().body, HasSubstr("kx9-4"));
  Heard();
  platform::PassTime(1h);
  Settle();
  EXPECT_EQ(Count("bind"), 4u) << "already bound is bound";
  EXPECT_EQ(Count("channel"), 1u);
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
    platform::PassTime(1s);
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
// goes on, its next step is to stop the session, whose thread is waiting for room.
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
  Settle();
  held = false;
  ASSERT_TRUE(AwaitsRetry(1));
  lab::Run("ip -n world link set srv0 up");
  EXPECT_TRUE(output_.Shows(kEstablished, 2));
}

TEST_F(PushClientTest, EndsASessionWhoseReceiverWaitsForRoom) {
  static std::atomic<bool> held = true;
  Connect();
  int32_t id;
  kroYnPushHulRegisterNotificationPacketCallback(
      "", KRO_YN_PUSH_MATCH_PREFIX,
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnPushDataType*, const char*,
         uint32_t, void*) { Eventually([] { return !held; }); },
      nullptr, &id);
  service_->Send(Notification("flood"), 200);
  Settle();
  std::jthread release([] {
    Settle();
    held = false;
  });
  EXPECT_EQ(kroYnPushCoreStop(), 0);
  EXPECT_EQ(output_.Count(kDisconnected), 1u);
}

TEST_F(PushClientTest, GetsOverAFullHeap) {
  Connect();
  Heard();
  // Each attempt finds a little more, and fails a little later.
  service_->CutChannel();
  ASSERT_TRUE(AwaitsRetry(1));
  std::vector<void*> taken;
  while (void* block = _kroYnPushMallocImpl(512)) taken.push_back(block);
  while (Count("bind") < 2 && !taken.empty()) {
    for (int i = 0; i < 4 && !taken.empty(); ++i, taken.pop_back())
      _kroYnPushFreeImpl(taken.back());
    platform::PassTime(60s);
    std::this_thread::sleep_for(2ms);
    ASSERT_TRUE(Eventually([] { return ctl().GetState() != Ctl::STATE_CONNECTING; }));
  }
  for (void* block : taken) _kroYnPushFreeImpl(block);
  EXPECT_TRUE(RetriesUntil([&] { return Count("bind") >= 2; }));
  EXPECT_GT(output_.Count("(code=8055a004)"), 0u);
}

// What arrives

TEST_F(PushClientTest, HandsNotificationsToThoseWhoAskedForThem) {
  Connect();
  Listen("prefix", "yn:", KRO_YN_PUSH_MATCH_PREFIX | KRO_YN_PUSH_MATCH_EXACT);
  Listen("exact", "yn:a", KRO_YN_PUSH_MATCH_EXACT);
  const std::pair<std::string, std::vector<std::string>> kCases[] = {
      {Notification("yn:a"), {"prefix yn:a - -", "exact yn:a - -"}},
      {Notification("yn:ab"), {"prefix yn:ab - -"}},
      {Notification("yn"), {}},
      {Notification("yn:b", kToAnna + "," + kFromCarl + R"(,"body":{"data":{ "a": 1 }})"),
       {R"(prefix yn:b Carl {"a":1})"}},
      {Notification("yn:b",
                    kToAnna + R"(,"from":{"accountId":0,"onlineId":"x"},"body":{"data":1})"),
       {"prefix yn:b - -"}},
      {Notification("yn:b", kToAnna + R"(,"from":{})"), {}},
      {Notification("yn:b", R"("to":{"onlineId":"Anna"})"), {}},
      {Notification("yn:b", R"("to":{"accountId":1,"onlineId":"Anna","ynComId":"ABCD12345_00"})"),
       {}},
      {Notification("yn:" + std::string(62, 'x')), {}},
      {Notification("yn:service:pushnotification:kickout"), {}},
      {"{", {}},
  };
  for (const auto& [message, expected] : kCases) {
    service_->Send(message);
    EXPECT_EQ(Heard(), expected) << message;
  }
}

TEST_F(PushClientTest, ACallbackMayReplaceItself) {
  Connect();
  static int32_t id;
  static std::function<void()> replace = [this] {
    EXPECT_EQ(kroYnPushHulUnregisterNotificationPacketCallback(id), 0);
    Listen("new", "a", KRO_YN_PUSH_MATCH_EXACT);
  };
  kroYnPushHulRegisterNotificationPacketCallback(
      "a", KRO_YN_PUSH_MATCH_EXACT,
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnPushDataType*, const char*,
         uint32_t, void*) { replace(); },
      nullptr, &id);
  Listen("old", "a", KRO_YN_PUSH_MATCH_EXACT);
  service_->Send(Notification("a"), 2);
  EXPECT_THAT(Heard(), ElementsAre("old a - -", "new a - -", "old a - -", "new a - -"));
}

TEST_F(PushClientTest, HandsOnMessagesAndQueriesAlsoWithoutAPayload) {
  Connect();
  int32_t id;
  TheDispatcher::Get()->RegisterServiceCommunicationPacketCallback(
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnCommunicationId* title,
         const KroYnPushDataType*, const char* data, uint32_t length,
         void*) { heard_.Put(title->data + (" " + Payload(data, length))); },
      nullptr, &id);
  TheDispatcher::Get()->RegisterServiceQueryRequestPacketCallback(
      [](const KroYnPushAddress*, const KroYnPushAddress*, const KroYnPushAddressYnId* from,
         const KroYnCommunicationId* title, const char* transaction, KroYnPushQueryType,
         const KroYnPushDataType*, const char* data, uint32_t length, void*) {
        EXPECT_EQ(title, nullptr);
        heard_.Put(std::string(from->id.handle.data) + " " + transaction + " " +
                   Payload(data, length));
      },
      nullptr, &id);
  const std::string start = R"({"method":2001,"dataType":"t",)";
  const std::string to_title = R"("to":{"accountId":1,"onlineId":"Anna","ynComId":"ABCD12345_00"})";
  const std::string query = R"(,"query":"get","tranId":"kx9-7"})";
  for (const std::string& members :
       {to_title + "}", to_title + R"(,"body":{"data":{}}})", kToAnna + "}", kToAnna + query,
        kToAnna + "," + kFromCarl + query}) {
    service_->Send(start + members);
  }
  EXPECT_THAT(Heard(), ElementsAre("ABCD12345 -", "ABCD12345 {}", "Carl kx9-7 -"));
}

// What others ask of it

TEST_F(PushClientTest, AQueryGetsItsResponseOrTheSessionsEnd) {
  const auto ask = [](int32_t packet_type, const KroYnOnlineId& user = kAnna) {
    int32_t id;
    return Code(ctl().SendQueryPacket(
        Message(packet_type, KRO_YN_PUSH_QUERY_TYPE_GET, user), Request::TYPE_QUERY_REQUEST,
        [](int32_t, const KroYnPushAddress*, const KroYnPushAddress* from,
           const KroYnPushAddressYnId*, const KroYnCommunicationId*, KroYnPushQueryType,
           int32_t result, KroYnPushErrorSource, int32_t code, const KroYnPushDataType*,
           const char*, uint32_t, void*) {
          heard_.Put(Hex(result) + " " + std::to_string(code) + " " +
                     (from ? from->onlineId.data : "-"));
        },
        nullptr, &id));
  };
  Init();
  EXPECT_EQ(ask(1), 0x8055a000);
  Connect();
  EXPECT_EQ(ask(1, kBen), 0x8055a013);
  EXPECT_EQ(ask(2), 0x8055a014);
  EXPECT_EQ(ask(1), 0u);
  EXPECT_EQ(ask(1), 0u);
  EXPECT_THAT(service_->Await("message", 2).at(1).body, testing::EndsWith(R"("tranId":"kx9-3"})"));
  service_->Send(R"({"method":2001,"query":"error","errorSource":"server","returnCode":9,)"
                 R"("tranId":"kx9-3","dataType":"t",)" +
                 kToAnna + "," + kFromCarl + "}");
  service_->Misbehave("base", "silence");
  service_->CloseChannel();
  EXPECT_THAT(heard_.Next(2), ElementsAre("82000009 9 Carl", "8055a029 -1 -"));
  EXPECT_TRUE(Eventually([&] { return ask(1) == 0x8055a01a; }));
}

TEST_F(PushClientTest, APresenceRequestWaitsUntilTheUserIsOnline) {
  Connect();
  SetPresenceOnline(kAnna);
  SetPresenceOnline(kBen);
  EXPECT_THAT(heard_.Next(2), ElementsAre("Anna 8055a014", "Ben 8055a013"));

  service_->Misbehave("status", "silence");
  LogInAnna();
  EXPECT_THAT(service_->Await("status").at(0).body, HasSubstr(R"("active","loginTime":1)"));
  SetPresenceOnline(kAnna);
  ctl().AbortRequest(SetPresenceOnline(kAnna));
  EXPECT_THAT(heard_.Next(1), ElementsAre("Anna 8055a010"));
  service_->Send(R"({"method":1003,"tranId":"kx9-2","returnCode":0})");
  EXPECT_THAT(heard_.Next(1), ElementsAre("Anna 0"));

  service_->CutChannel();
  ASSERT_TRUE(output_.Shows("PRESENCE OFFLINE"));
  SetPresenceOnline(kAnna);
  ASSERT_EQ(service_->Await("status", 2).size(), 2u) << "bound, and then made active";
  kroYnPushCoreStop();
  EXPECT_THAT(heard_.Rest(), ElementsAre("Anna 8055a015"));
}

TEST_F(PushClientTest, ASessionCanCloseInGoodOrder) {
  struct : Session::EventHandler {
    void onSessionEvent(int32_t, Session::Event event) override { events.Put(event); }
    void onReceiveNotificationPacket(int32_t, const PushPacket&) override {}
    void onReceiveCommunicationPacket(int32_t, const PushPacket&) override {}
    void onReceiveQueryRequestPacket(int32_t, const PushPacket&) override {}
    Inbox<int> events;
  } handler;
  Init();
  ASSERT_TRUE(output_.Shows("network ready"));
  Session session(handler);
  EXPECT_EQ(Code(session.BindUser(kAnna, false, nullptr, nullptr)), 0x8055a00c);
  ASSERT_EQ(session.Start(), 0);
  EXPECT_THAT(handler.events.Next(2), ElementsAre(0, 1));
  EXPECT_EQ(session.Shutdown(), 0);
  EXPECT_THAT(handler.events.Next(2), ElementsAre(2, 3));
  EXPECT_EQ(output_.Count("(code=8055a011)"), 1u);
}

// It ends without ever having been started, with commands in its queue.
TEST_F(PushClientTest, RefusesCallsOutOfOrderAndBadRegistrations) {
  for (const auto call :
       {kroYnPushCoreTerm, kroYnPushCoreStart, kroYnPushCoreStop, kroYnPushServiceTerm}) {
    EXPECT_EQ(Code(call()), 0x8055a002);
  }
  EXPECT_EQ(Code(Listen("", "a", 1)), 0x8055a002);
  Init();
  ASSERT_TRUE(output_.Shows("network ready"));
  EXPECT_EQ(Code(kroYnPushCoreInit()), 0x8055a001);
  EXPECT_EQ(Listen("", std::string(64, 'x').c_str(), 1), 1);
  EXPECT_EQ(Code(kroYnPushServiceInit()), 0x8055a001);
  EXPECT_EQ(Code(Listen("", std::string(65, 'x').c_str(), 1)), 0x8055a003);
  EXPECT_EQ(Code(Listen("", "a", 4)), 0x8055a003);
  EXPECT_EQ(kroYnPushHulUnregisterNotificationPacketCallback(1), 0);
  EXPECT_EQ(Code(kroYnPushHulUnregisterNotificationPacketCallback(1)), 0x8055a003);
}

}  // namespace
}  // namespace kro::yn::push
