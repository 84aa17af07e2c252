// What network control refuses, and how it takes requests.

#include <functional>
#include <thread>

#include "net/config/ether_control.h"
#include "net/libnet/interface_name.h"
#include "net/netctl/netctl_fixture.h"
#include "net/netctl/netctl_scan.h"
#include "support/output.h"
#include "support/system_calls.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr Step kNoInterface = FailedIn(KRO_NET_CTL_STATE_CONNECTING, 0x80411302);

TEST(NetCtlAlone, AnswersBeforeItsStartAndSaysWhenThatFails) {
  int32_t value = 7;
  EXPECT_EQ(Code(kroNetCtlGetInfoHul(KRO_NET_CTL_INFO_PROXY_ENABLED, &value)), 0x80412181);
  EXPECT_EQ(Code(kroNetCtlGetState(nullptr)), 0x80412181);
  EXPECT_EQ(value, 7);
  EXPECT_EQ(kroNetCtlTermHul(), 0);
  EXPECT_EQ(Code(kroNetCtlInitHul(0x8000, 20, 0x8000, 20, nullptr)), 0x804101c8)
      << "without the socket layer";
  EXPECT_EQ(Code(kroNetCtlConnectHul()), 0x80412181);
}

TEST_F(NetCtlTest, RefusesWrongCalls) {
  Init();
  EXPECT_EQ(Code(kroNetCtlInitHul(0x8000, 20, 0x8000, 20, nullptr)), 0x80412182);
  int32_t id;
  for (int32_t result :
       {kroNetCtlGetStateHul(nullptr), kroNetCtlGetInfoHul(1, nullptr),
        kroNetCtlGetIfStatHul(nullptr), kroNetCtlGetNetFlagIntHul(nullptr),
        kroNetCtlConnectConfHul(nullptr), kroNetCtlRegisterCallbackHul(nullptr, nullptr, &id),
        kroNetCtlRegisterCallbackHul(StepRecorder::Record, nullptr, nullptr)}) {
    EXPECT_EQ(Code(result), 0x80412184);
  }
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_PROXY_ENABLED), 0x80412108);
}

TEST_F(NetCtlTest, HasSixteenCallbacks) {
  Init();
  int32_t id = 0;
  for (int32_t expected = 1; expected < 16; ++expected) {
    ASSERT_EQ(kroNetCtlRegisterCallbackHul(StepRecorder::Record, &steps_, &id), 0);
    EXPECT_EQ(id, expected);
  }
  EXPECT_EQ(Code(kroNetCtlRegisterCallbackHul(StepRecorder::Record, &steps_, &id)), 0x80412185);
  EXPECT_EQ(Code(kroNetCtlUnregisterCallbackHul(-1)), 0x80412186);
  EXPECT_EQ(Code(kroNetCtlUnregisterCallbackHul(16)), 0x80412186);
  EXPECT_EQ(kroNetCtlUnregisterCallbackHul(3), 0);
  EXPECT_EQ(kroNetCtlUnregisterCallbackHul(5), 0);
  EXPECT_EQ(kroNetCtlRegisterCallbackHul(StepRecorder::Record, &steps_, &id), 0);
  EXPECT_EQ(id, 3);

  kroNetCtlDisconnectHul();
  EXPECT_TRUE(steps_.Follow(std::vector(15, DisconnectedFrom(KRO_NET_CTL_STATE_DISCONNECTED))));
  kroNetCtlTermHul();
  EXPECT_TRUE(steps_.Rest().empty());
}

TEST_F(NetCtlTest, RefusesWrongSettingsAndStaysReady) {
  Init({{"EthernetProxyPort", std::nullopt}});
  EXPECT_EQ(kroNetCtlConnectWithRetryHul(), KRO_REGMGR_ERROR_NOT_FOUND);

  using Conf = KroNetCtlConnectConf;
  const std::tuple<void (*)(Conf&), uint32_t, const char*> kCases[] = {
      {[](Conf& conf) { conf.device = 2, conf.mtu = 1501; }, 0x80412188, "NetworkDevice"},
      {[](Conf& conf) { conf.ssid[0] = 0, conf.security = 7; }, 0x80412190, "WifiSsid"},
      {[](Conf& conf) { conf.security = 7; }, 0x8041218a, "WifiSecurity"},
      {[](Conf& conf) { std::ranges::fill(conf.key, 'a'); }, 0x8041218b, "WifiKeyWpa"},
      {[](Conf& conf) { conf.key[0] = '\n'; }, 0x80412193, "WifiKeyWpa"},
      {[](Conf& conf) {
         conf.wifi_mode = 1, conf.aoss[1] = {"WEP", "12345678"};
       },
       0x8041218b, "Aoss2Key"},
      {[](Conf& conf) { conf.mtu = 1501, conf.ip_method = 3; }, 0x80412189, "WifiMtu"},
      {[](Conf& conf) { conf.device = 0, conf.mtu = 1501; }, 0x80412189, "EthernetMtu"},
      {[](Conf& conf) { conf.ip_method = 3; }, 0x8041218c, "WifiIpMethod"},
      {[](Conf& conf) { base::CopyTerminated(conf.address, "10.8.0"); }, 0x8041218f, "WifiAddress"},
      {[](Conf& conf) { std::ranges::fill(conf.netmask, '1'); }, 0x8041218f, "WifiNetmask"},
      {[](Conf& conf) { conf.dns_mode = 2; }, 0x8041218d, "WifiDnsMode"},
      {[](Conf& conf) { conf.proxy_enabled = -1; }, 0x8041218e, "WifiProxyEnabled"},
  };
  const Conf good = WifiConf("Home", 2, "sample home network");
  for (const auto& [spoil, error, setting] : kCases) {
    Conf conf = good;
    spoil(conf);
    int32_t result = 0;
    const std::string log = CapturedOutput([&] { result = kroNetCtlConnectConfHul(&conf); });
    EXPECT_EQ(Code(result), error);
    EXPECT_THAT(log, testing::HasSubstr(std::string("refuses its caller's ") + setting + ":"));
  }
  EXPECT_TRUE(Connects(kroNetCtlConnectConfHul(&good)));
}

TEST_F(NetCtlTest, TakesOneRequestAtATime) {
  Init(StaticEthernet("10.7.0.7"));
  for (auto connect : {kroNetCtlConnectHul, kroNetCtlConnectWithRetryHul, kroNetCtlConnectHul}) {
    ASSERT_EQ(connect(), 0);
    EXPECT_EQ(Code(connect()), 0x80412187);
    ASSERT_TRUE(Connects(0));
    EXPECT_EQ(Code(connect()), 0x80412187);
    ASSERT_TRUE(Disconnects());
  }
}

TEST_F(NetCtlTest, LosesNoConnectThatFollowsADisconnectAtOnce) {
  lab::Run("ip -n world link set srv0 down");
  Init();
  for (int round = 0; round < 100; ++round) {
    kroNetCtlDisconnectHul();
    ASSERT_EQ(kroNetCtlConnectHul(), 0);
    ASSERT_TRUE(steps_.Reach(kRequested)) << round;
    ASSERT_TRUE(Disconnects(KRO_NET_CTL_STATE_CONNECTING));
  }
}

// A connection that a retry has made prevents other connections, as the first one does.
TEST_F(NetCtlTest, IsBusyUntilARetriedConnectionHasEnded) {
  Init(StaticEthernet("10.7.0.7"));
  ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
  Inbox<uint32_t> answers;
  const auto ask = [](int32_t, int32_t, int32_t cause, int32_t, int32_t, void* inbox) {
    if (cause != KRO_NET_CTL_CAUSE_IP_OBTAINED) return;
    kroNetCtlDisconnectHul();
    static_cast<Inbox<uint32_t>*>(inbox)->Put(Code(kroNetCtlConnectHul()));
  };
  int32_t id;
  ASSERT_EQ(kroNetCtlRegisterCallbackHul(ask, &answers, &id), 0);
  kroNetConfigEtherPostPlugInOutEvent(KRO_NET_IF_ETH0);
  EXPECT_TRUE(steps_.Follow(
      {kReplugged, kRetried, kLinkUp, kObtained, DisconnectedFrom(KRO_NET_CTL_STATE_IPOBTAINED)}));
  EXPECT_THAT(answers.Rest(), testing::ElementsAre(0x80412187));
  kroNetCtlTermHul();
}

TEST_F(NetCtlTest, IsReadyAndInformedWhenItsCallbacksRun) {
  Init(StaticEthernet("10.7.0.7"));
  Inbox<std::string> addresses;
  const auto react = [](int32_t, int32_t state, int32_t, int32_t, int32_t, void* inbox) {
    static_cast<Inbox<std::string>*>(inbox)->Put(Text(KRO_NET_CTL_INFO_IP_ADDRESS));
    if (state == KRO_NET_CTL_STATE_DISCONNECTED) kroNetCtlConnectHul();
  };
  int32_t id;
  ASSERT_EQ(kroNetCtlRegisterCallbackHul(react, &addresses, &id), 0);
  EXPECT_TRUE(Connects(kroNetCtlConnectHul()));
  EXPECT_TRUE(Disconnects());
  EXPECT_THAT(addresses.Next(4),
              testing::ElementsAre("80412109", "80412109", "10.7.0.7", "80412108"));
  EXPECT_TRUE(Connects(0));
  kroNetCtlTermHul();
  EXPECT_THAT(steps_.Rest(), testing::ElementsAre(DisconnectedFrom(KRO_NET_CTL_STATE_IPOBTAINED)))
      << "the end beats a request";
}

TEST_F(NetCtlTest, EndsInAnyStateForManyCallersAtOnce) {
  lab::Run("kill $(cat /run/router.pid)");
  for (const auto& [cable, last] : {std::pair("down", kRequested), std::pair("up", kLinkUp)}) {
    lab::Run(std::string("ip -n world link set srv0 ") + cable);
    Init();
    ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
    ASSERT_TRUE(steps_.Reach(last));
    {
      std::jthread callers[4];
      for (auto& caller : callers) caller = std::jthread([] { EXPECT_EQ(kroNetCtlTermHul(), 0); });
    }
    EXPECT_THAT(steps_.Rest(), testing::ElementsAre(DisconnectedFrom(KroNetCtlState{last.to})));
    EXPECT_FALSE(IsUp("eth0"));
  }
}

TEST_F(NetCtlTest, PacesRetriesAndStillHearsADisconnect) {
  lab::Run("ip link delete eth0");
  Init({{"EthernetProxyEnabled", "1"}});
  const auto start = Clock::now();
  ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
  ASSERT_TRUE(steps_.Follow({kRequested, kNoInterface}));
  for (int retry = 1; retry <= 6; ++retry) ASSERT_TRUE(steps_.Follow({kRetried, kNoInterface}));
  const auto seventh = Clock::now();
  EXPECT_GE(seventh - start, 600ms);
  EXPECT_LT(seventh - start, 6s) << "about 0.6 s; paced they would take longer than this";
  ASSERT_TRUE(steps_.Follow({kRetried, kNoInterface, kRetried, kNoInterface}));
  EXPECT_GE(Clock::now() - start, 2800ms);

  EXPECT_EQ(Number(KRO_NET_CTL_INFO_PROXY_ENABLED), 1) << "retry mode answers in every state";
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_MTU), 0x80412109);
  KroNetCtlIfStat statistics;
  EXPECT_EQ(Code(kroNetCtlGetIfStatHul(&statistics)), 0x80412108);

  ASSERT_TRUE(AwaitTimedWait(500ms, 1s)) << "the pause between two retries";
  const auto asked = Clock::now();
  kroNetCtlDisconnectHul();
  EXPECT_TRUE(steps_.Reach(DisconnectedFrom(KRO_NET_CTL_STATE_DISCONNECTED)));
  EXPECT_LT(Clock::now() - asked, 1s);
  EXPECT_EQ(Number(KRO_NET_CTL_INFO_PROXY_ENABLED), 0x80412108);
}

TEST_F(NetCtlTest, IsOnlineInTheEndWhicheverCallFailsOnce) {
  std::atomic<int> calls_before_failure = 0;
  const auto judge = [&](const SystemCall&) {
    return calls_before_failure > 0 && --calls_before_failure == 0 ? ENOBUFS : 0;
  };
  InterceptCalls({SYS_socket, SYS_ioctl, SYS_eventfd2}, judge, [&] {
    for (int call = 1; calls_before_failure == 0; ++call) {
      calls_before_failure = call;
      Init(StaticEthernet("10.7.0.7"));
      ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
      ASSERT_TRUE(steps_.Reach(kObtained)) << call;
      kroNetCtlTermHul();
    }
  });
}

TEST_F(NetCtlTest, DisconnectsWhenFrozenAndAtItsEnd) {
  Init(StaticEthernet("10.7.0.7"));
  ASSERT_TRUE(Connects(kroNetCtlConnectWithRetryHul()));
  EXPECT_EQ(kroNetCtlFreezeLibnetctlHul(77), 0);
  EXPECT_TRUE(steps_.Follow({DisconnectedFrom(KRO_NET_CTL_STATE_IPOBTAINED)}));
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  EXPECT_EQ(kroNetCtlNotifyProcessExitHul(77), 0);
  EXPECT_EQ(kroNetCtlUnfreezeLibnetctlHul(), 0);

  EXPECT_EQ(kroNetCtlTermHul(), 0);
  EXPECT_THAT(steps_.Rest(), testing::ElementsAre(DisconnectedFrom(KRO_NET_CTL_STATE_IPOBTAINED)));
  EXPECT_FALSE(IsUp("lo"));
  Init(StaticEthernet("10.7.0.7"));
  EXPECT_TRUE(IsUp("lo"));
  EXPECT_EQ(AddressesOf("lo"), "127.0.0.1/8");
  EXPECT_TRUE(Connects(kroNetCtlConnectHul()));
}

TEST_F(NetCtlTest, SurvivesCallsFromEverywhereWhileItStartsAndEnds) {
  LoadSettings({});
  const KroNetCtlConnectConf conf = WifiConf("Cafe", 0, "");
  const std::function<void()> kCalls[] = {
      [&] { kroNetCtlConnectConfHul(&conf); },
      [] { kroNetCtlConnectWithRetryHul(); },
      [] { kroNetCtlDisconnectHul(), std::this_thread::sleep_for(30ms); },
      [] { kroNetCtlScanHul(nullptr, 0, nullptr), std::this_thread::sleep_for(50ms); },
      [] {
        KroNetCtlInfo info;
        for (int32_t code = 0; code < 25; ++code) kroNetCtlGetInfoHul(code, &info);
        kroNetCtlGetScanInfoBssidHul(&info.ether_addr, 1);
      },
  };
  {
    std::vector<std::jthread> callers;
    for (const auto& call : kCalls) {
      callers.emplace_back([&call](std::stop_token stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(1ms)) call();
      });
    }
    for (int round = 0; round < 5; ++round) {
      ASSERT_EQ(kroNetCtlInitHul(0x8000, 20, 0x8000, 20, nullptr), 0);
      int32_t id;
      ASSERT_EQ(kroNetCtlRegisterCallbackHul(StepRecorder::Record, &steps_, &id), 0);
      EXPECT_EQ(steps_.Next(15).size(), 15u);
      ASSERT_EQ(kroNetCtlTermHul(), 0);
    }
  }
  EXPECT_FALSE(IsUp("eth0") || IsUp("wlan0"));
  EXPECT_EQ(AddressesOf("eth0") + AddressesOf("wlan0"), "");
}

}  // namespace
