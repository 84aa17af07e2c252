// When the push client connects, what it sends first, and how it starts and ends.
#include "lab/ca_list.h"
#include "yn_push/service/push_client_fixture.h"

namespace kro::yn::push {
namespace {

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
  EXPECT_EQ(output_.Count(kDisconnected), 0u) << "the first attempt waits for the updater";

  LetPass(1h);
  AwaitSender();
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
  LetPass(2min);
  AwaitSender();
  EXPECT_EQ(Count("unbind"), 1u);
  EXPECT_EQ(Count("bind") + Count("status"), 0u);
}

TEST_F(PushClientTest, BindsEveryUserAndUnbindsOneWhoSignsOut) {
  device_.SignIn({Anna(), Ben()});
  Start();
  EXPECT_THAT(service_->Await("bind", 2).at(1).body, HasSubstr(lab::kBensAccessToken));
  kroYnManagerHulSignout(0x10000002);
  EXPECT_THAT(service_->Await("unbind").at(0).body, HasSubstr(R"("onlineId":"Ben")"));
  EXPECT_EQ(Count("channel"), 1u);
}

TEST_F(PushClientTest, ReachesAUserThoughTheFirstOneGetsNoToken) {
  lab::Account anna = Anna();
  anna.refresh_token = lab::kBensRefreshToken;  // so the account manager drops the answer
  device_.SignIn({anna, Ben()});
  Start();
  EXPECT_THAT(service_->Await("bind").at(0).body, HasSubstr(R"("onlineId":"Ben")"));
  LetPass(2min);
  AwaitSender(kBen);
  EXPECT_EQ(Count("bind"), 1u);
  EXPECT_EQ(Count("channel"), 1u);
}

TEST_F(PushClientTest, BeginsWithTheNextUserAfterAFailedAttempt) {
  device_.SignIn({Anna(), Ben()});
  service_->Misbehave("server/Anna", "status-500");
  Start();
  ASSERT_TRUE(AwaitsRetry(1));
  platform::PassTime(2s);
  EXPECT_EQ(service_->Await("bind", 2).size(), 2u);
}

// The server may end each connection that one user's token opens.
TEST_F(PushClientTest, BeginsWithTheNextUserIfConnectionsAreOfNoUseOrDoNotLast) {
  device_.SignIn({Anna(), Ben()});
  Start();
  size_t sessions = 0;
  const auto connections = [&](size_t count, const char* token) {
    for (const size_t end = sessions + count; sessions < end;) {
      ASSERT_TRUE(output_.Shows(kEstablished, ++sessions));
      EXPECT_THAT(service_->Requests("channel").back().headers, HasSubstr(token)) << sessions;
      service_->Await("bind", 2 * sessions);
      Heard();
      service_->CutChannel();
      ASSERT_TRUE(AwaitsRetry(sessions));
      platform::PassTime(90s);
    }
  };
  connections(6, lab::kAnnasAccessToken);
  service_->Misbehave("bind", "silence");
  connections(1, lab::kBensAccessToken);
  connections(1, lab::kAnnasAccessToken);
}

TEST_F(PushClientTest, ReachesAUserThoughTheFirstOneWaitsForATokenInVain) {
  device_.SignIn({Anna(), Ben()});
  service_->Misbehave("token/Anna", "silence");
  Start();
  ASSERT_EQ(service_->Await("token").size(), 1u);
  ASSERT_TRUE(AwaitTimedWait(90s, 2min));
  platform::PassTime(2min);
  ASSERT_TRUE(AwaitsRetry(1));
  for (size_t binds = 1; binds <= 2; ++binds) {
    platform::PassTime(10s);
    ASSERT_EQ(service_->Await("bind", binds).size(), binds);
    EXPECT_THAT(service_->Requests("bind").back().body, HasSubstr(R"("onlineId":"Ben")"));
    service_->CutChannel();
    ASSERT_TRUE(AwaitsRetry(1 + binds));
  }
}

TEST_F(PushClientTest, ConnectsUnderTheNameThatComesWithTheToken) {
  service_->Answer(
      "info", 200,
      R"({"accountId":")" + std::to_string(Anna().id) +
          R"(","mAccountId":"m-anna","onlineId":"Annie","communityDomain":"ab",)"
          R"("region":"gb","language":"en","age":30,"parentalControl":)"
          R"({"RestrictChat":false,"RestrictUGM":false,"RestrictStoreContent":false}})");
  Start();
  EXPECT_THAT(service_->Await("bind").at(0).body, HasSubstr(R"("onlineId":"Annie")"));
  EXPECT_EQ(output_.Count(kDisconnected), 0u);
}

TEST_F(PushClientTest, AsksNothingWithoutAUser) {
  std::filesystem::remove_all(device_.user_partition() / "home");
  Start();
  ASSERT_TRUE(output_.Shows("network ready"));
  LetPass(2min);
  EXPECT_THAT(service_->Requests(), IsEmpty());
  EXPECT_EQ(output_.Count(kDisconnected), 0u);
}

// The test never advances the clock, so each attempt must be caused by the address, not by a timer.
TEST_F(PushClientTest, FollowsTheCable) {
  lab::Run("ip -n world link set srv0 down");
  Start();
  AwaitControlThread();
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
  service_->Misbehave("bind", "silence");
  for (size_t binds = 2; binds <= 4; ++binds) {
    lab::Run("ip -n world link set srv0 up");
    ASSERT_EQ(service_->Await("bind", binds).size(), binds) << "one that was cut off doesn't wait";
    lab::Run("ip -n world link set srv0 down");
    ASSERT_TRUE(AwaitsRetry(binds + 1));
  }
}

TEST_F(PushClientTest, LostCablesDoNotMakeTheDelayAfterADropLonger) {
  Start();
  size_t sessions = 0;
  const auto end_next = [&](const std::function<void()>& end) {
    ASSERT_EQ(service_->Await("bind", ++sessions).size(), sessions);
    Heard();
    end();
    ASSERT_TRUE(AwaitsRetry(sessions));
  };
  const auto cut = [&] { service_->CutChannel(); };
  // The server ends six short sessions, so the delay grows to a minute. A session of an hour makes
  // it short again, even if a lost cable ends that session.
  for (int i = 0; i < 6; ++i) {
    end_next(cut);
    platform::PassTime(90s);
  }
  end_next([&] {
    LetPass(1h);
    lab::Run("ip -n world link set srv0 down");
  });
  for (int i = 0; i < 5; ++i) {
    lab::Run("ip -n world link set srv0 up");
    end_next([] { lab::Run("ip -n world link set srv0 down"); });
  }
  lab::Run("ip -n world link set srv0 up");
  end_next(cut);
  platform::PassTime(3s);
  EXPECT_EQ(service_->Await("bind", sessions + 1).size(), sessions + 1);
}

// The console keeps its address when the Wi-Fi link is lost, so no new address follows when the
// link comes back.
TEST_F(PushClientTest, TriesAtOnceWhenTheWifiLinkIsBack) {
  MakeSignedInDevice(device_, {Anna()}, {{"NetworkDevice", "1"}, {"AccessPointEnabled", "0"}});
  service_->Misbehave("server", "status-500");
  Start();
  ASSERT_TRUE(AwaitsRetry(1));
  platform::PassTime(2s);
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
  const size_t asked = service_->Requests().size();
  const lab::Credential listed = lab::ListedAuthority(0);
  const lab::Credential unlisted =
      lab::MakeCertificate({.name = "Other", .is_authority = true, .key = listed.key});
  for (const auto& [issuer, host] :
       {std::pair(&listed, "*.elsewhere.lab"), std::pair(&unlisted, "*.yn.online.lab")}) {
    lab::WriteCredential(
        lab::MakeCertificate(
            {.name = host, .issuer = issuer, .host_names = {host}, .key = listed.key}),
        device_.folder() / "false");
    service_->ShowCertificate(device_.folder() / "false");
    const size_t ended = output_.Count(kDisconnected);
    if (ended == 0) service_->CutChannel();  // which Connect has opened
    ASSERT_TRUE(RetriesUntil([&] { return output_.Count(kDisconnected) >= ended + 2; }));
    EXPECT_EQ(service_->Requests().size(), asked) << host;
  }
  service_->Behave();
  EXPECT_TRUE(RetriesUntil([&] { return Count("channel") > 1; }));
}

TEST_F(PushClientTest, ASessionCanCloseInGoodOrder) {
  struct : Session::EventHandler {
    void onSessionEvent(int32_t, Session::Event event) override { events.Put(event); }
    void onReceiveNotificationPacket(int32_t, const PushPacket&) override {}
    void onReceiveCommunicationPacket(int32_t, const PushPacket&) override {}
    void onReceiveQueryRequestPacket(int32_t, const PushPacket&) override {}
    Inbox<Session::Event> events;
  } handler;
  Init();
  ASSERT_TRUE(output_.Shows("network ready"));
  Session session(handler, 0, 2min);
  EXPECT_EQ(Code(session.BindUser(kAnna, false, nullptr, nullptr)), 0x8055a00c);
  ASSERT_EQ(session.Start(), 0);
  ASSERT_EQ(kroUpsrvInitializeInt(nullptr), 0);
  EXPECT_THAT(handler.events.Next(2),
              ElementsAre(Session::EVENT_CONNECTING, Session::EVENT_ESTABLISHED));
  EXPECT_EQ(session.Shutdown(), 0);
  EXPECT_THAT(handler.events.Next(2),
              ElementsAre(Session::EVENT_DISCONNECTING, Session::EVENT_DISCONNECTED));
  EXPECT_EQ(output_.Count("(code=8055a011)"), 1u);
}

// At the end of this test, the client has never been started, but has commands in its queue.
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
