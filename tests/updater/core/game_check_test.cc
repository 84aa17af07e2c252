#include "base/text.h"
#include "net/libnet/clock.h"
#include "net/libnet/resolver/dns_cache.h"
#include "updater/checker/game/game_update.h"
#include "updater/core/core_fixture.h"

namespace {

using testing::AllOf;
using testing::Each;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;
using testing::SizeIs;
using testing::StartsWith;

class GameCheckTest : public CoreTest {
 protected:
  GameCheckTest() { base::CopyTerminated(param_.contentId, kContentId); }

  // Returns the error of the call or, if the call has succeeded, that of the check.
  uint32_t CheckGame(int mode = 0) {
    param_.mode = KroUpsrvUpdateCheckMode{mode};
    const int32_t result = kroUpsrvUpdateCheckDoCheckGameInt(handle_, &param_, &game_);
    return Code(result != 0 ? result : game_.resultCode);
  }

  KroUpsrvUpdateCheckGameUpdateParam param_ = {1, "KXTA00001", "01.01", "", "", {}, 0, 5, {}};
  KroUpsrvUpdateCheckGameUpdateResult game_;
};

TEST_F(GameCheckTest, FindsAPatchAndBootsForIt) {
  Start();
  patch.Set(Response(200, With(PatchFile(Package() + Package("01.02")), "false", "true")));
  ASSERT_EQ(CheckGame(), 0u);
  EXPECT_THAT(
      patch.requests.Rest(),
      ElementsAre(AllOf(
          StartsWith("GET /plo/yn/KXTA00001/b32e08ad68d2234f33ebc050bb788b3101fff4f21e9caf8b21b491"
                     "09f6de9059/KXTA00001-ver.xml HTTP/1.1\r\n"),
          HasSubstr("User-Agent: KX9GameUpdate/1.00 libhttp/1.61 (Varnholt)\r\n"),
          Not(HasSubstr("Accept")))));
  EXPECT_STREQ(game_.latestVersion, "01.03");
  EXPECT_STREQ(game_.tagName, "t1");
  EXPECT_STREQ(game_.title, "Demo");
  EXPECT_EQ(game_.flags, 2u);
  EXPECT_EQ(game_.packageCount, 2u);
  EXPECT_EQ(device.BootRequests(), "8\n");

  KroGameUpdatePkgInfo package;
  EXPECT_EQ(kroUpsrvUpdateCheckGetPackageInfoInt(handle_, 0, &package), 0);
  EXPECT_STREQ(package.manifestUrl, "https://h/01.02.json");
  EXPECT_EQ(Code(kroUpsrvUpdateCheckGetPackageInfoInt(handle_, 2, &package)), 0x80182242u);
  EXPECT_EQ(Code(kroUpsrvUpdateCheckGetPackageInfoInt(handle_, -1, &package)), 0x80182242u);
  CheckSystem();
  EXPECT_EQ(Code(kroUpsrvUpdateCheckGetPackageInfoInt(handle_, 0, &package)), 0x80182602u);

  Change({{"AutomaticDownload", "0"}});
  base::CopyTerminated(param_.patchTitleId, "../a b");
  CheckGame();
  EXPECT_THAT(patch.requests.Rest(), ElementsAre(HasSubstr("/%2E%2E%2Fa%20b-ver.xml ")));
  EXPECT_EQ(device.BootRequests(), "8\n");
  param_.flags = 4;
  CheckGame();
  EXPECT_EQ(device.BootRequests(), "8\n8\n");
}

TEST_F(GameCheckTest, AsksForAnotherFileOnATestConsole) {
  Start({{"OnlineEnvironment", "prod-qa"}, {"FakeFinalized", "1"}});
  CheckGame();
  EXPECT_THAT(patch.requests.Rest(), ElementsAre(HasSubstr("/KXTA00001-f-ver.xml ")));
}

TEST_F(GameCheckTest, TellsOfEveryAnswer) {
  Start();
  const auto padded = [](size_t size) {
    return (PatchFile() + std::string(size, '\n')).substr(0, size);
  };
  const struct {
    std::string answer;
    uint32_t code;
    int32_t status;
  } kCases[] = {
      {Response(200, PatchFile(Package("01.01"))), 0, 0},
      {Response(200, With(PatchFile(), "incremental", "other")), 0x8041280a, 0},
      {Response(200), 0, 0},
      {Response(200, "<html><body>Please log in.</body></html>"), 0x8041280a, 0},
      {Response(200, PatchFile().substr(0, PatchFile().rfind("</"))), 0x8041280a, 0},
      {Response(404, PatchFile()), 0, 0},
      {Response(410), 0x80412808, 0},
      {Response(200, padded(65535)), 0, 1},
      {Response(200, padded(65536)), 0x80412808, 0},
      {Chunked(padded(65535)), 0, 1},
      {Chunked(padded(65536)), 0x80412808, 0},
      {"HTTP/1.1 200 OK\r\n\r\n" + PatchFile(), 0, 1},
      {"HTTP/1.1 200 OK\r\nContent-Length: 5000\r\n\r\n" + padded(100), 0x80412808, 0},
  };
  std::string boots;
  for (const auto& [answer, code, status] : kCases) {
    SCOPED_TRACE(answer.substr(0, 200));
    patch.Set(answer);
    EXPECT_EQ(CheckGame(), code);
    const Event event = events_.Rest().at(0);
    EXPECT_EQ(Code(event.errorCode), code);
    EXPECT_EQ(event.gameResult.status, status);
    EXPECT_STREQ(event.gameParam.titleId, "KXTA00001");
    if (status != 0) boots += "8\n";
    EXPECT_EQ(device.BootRequests(), boots);
  }
}

TEST_F(GameCheckTest, PrefersAnotherServerAfterAFailure) {
  Start();
  const struct {
    std::string answer;
    bool is_failure;
  } kCases[] = {
      {Response(503), true},  // means that there is no patch, but another server may have one
      {Response(404), false},
      {Response(200, "<html><body>Please log in.</body></html>"), true},
      {Response(200, PatchFile()), false},
  };
  constexpr KroNetInAddr kOwn = net::Ipv4(127, 0, 0, 1);
  for (const auto& [answer, is_failure] : kCases) {
    SCOPED_TRACE(answer);
    patch.Set(answer);
    CheckGame();
    int comes_first = 0;
    for (int lookup = 0; lookup < 50; ++lookup) {
      net::HostAddresses addresses(kOwn);
      addresses.Add(net::Ipv4(127, 0, 0, 2));
      base::Lock hold(net::library_lock);
      net::dns::SharedCache().Sort(addresses, net::MonotonicTime());
      comes_first += addresses.current() == kOwn;
    }
    EXPECT_EQ(comes_first == 0, is_failure);
  }
}

TEST_F(GameCheckTest, BringsAlongTheSystemThatAPatchNeeds) {
  Start({{"AutomaticDownload", "0"}});
  patch.Set(Response(200, With(PatchFile(), "23134209", "23134210")));
  param_.flags = 4;
  EXPECT_EQ(CheckGame(), 0u);
  EXPECT_EQ(game_.status, 2);
  EXPECT_THAT(list.requests.Rest(), SizeIs(1));
  EXPECT_EQ(device.BootRequests(), "8\n8\n");

  const std::jthread canceller = CancelAt(list);
  CheckGame();
  EXPECT_EQ(device.BootRequests(), "8\n8\n");
}

TEST_F(GameCheckTest, ChecksTheServersNameAndIssuerButNoDates) {
  Start();
  Certify({.name = "other"});
  EXPECT_EQ(CheckGame(), 0x8095f00bu);
  Certify({.name = "localhost"}, lab::ListedAuthority(5));
  EXPECT_EQ(CheckGame(), 0x8095f00cu);
  Certify({.name = "localhost",
           .not_before = -std::chrono::days(9),
           .not_after = -std::chrono::days(1)});
  EXPECT_EQ(CheckGame(), 0u);
}

TEST_F(GameCheckTest, GivesTheProxysPasswordToTheProxyAlone) {
  ScriptedServer proxy([this](Peer& peer) {
    for (std::string request; !(request = peer.ReadHeader()).empty();) {
      EXPECT_THAT(request, StartsWith("CONNECT localhost:"));
      if (request.find("Proxy-Authorization: Basic YW5uYTpzZWNyZXQ=\r\n") != request.npos) {
        peer.Send("HTTP/1.1 200 OK\r\n\r\n");
        return ServePatch(peer);
      }
      peer.Send(Response(407, "", "Proxy-Authenticate: Basic realm=\"lab\"\r\n"));
    }
  });
  Start({{"OnlineProxyEnabled", "1"},
         {"OnlineProxyServer", "127.0.0.1"},
         {"OnlineProxyPort", std::to_string(proxy.port())},
         {"OnlineProxyUser", "anna"},
         {"OnlineProxyPassword", "secret"}});
  EXPECT_EQ(CheckGame(), 0u);
  EXPECT_EQ(game_.status, 1);
  patch.Set(Response(401, "", "WWW-Authenticate: Basic realm=\"patches\"\r\n"));
  EXPECT_EQ(CheckGame(), 0x80412808u);
  EXPECT_THAT(patch.requests.Rest(), AllOf(SizeIs(2), Each(Not(HasSubstr("Authorization")))));
  EXPECT_EQ(patch_server.connections(), 0);
}

TEST_F(GameCheckTest, SettingsKeepItOffTheNetwork) {
  Start({{"OnlineTestPatch", "1"}, {"PatchCheck", "1"}});
  EXPECT_EQ(CheckGame(), 0u);
  EXPECT_THAT(events_.Rest(), IsEmpty());
  param_.flags |= 2;
  EXPECT_EQ(CheckGame(), 0u);
  EXPECT_EQ(events_.Rest().at(0).gameResult.status, 1);
  EXPECT_EQ(game_.flags, 0x12u);
  EXPECT_EQ(patch_server.connections(), 0);
  EXPECT_EQ(device.BootRequests(), "");
}

TEST_F(GameCheckTest, RemembersTheLastResultOfATitle) {
  Start();
  EXPECT_EQ(CheckGame(2), 0x80182247u);
  EXPECT_EQ(CheckGame(1), 0u);
  platform::PassTime(std::chrono::days(400));
  EXPECT_EQ(CheckGame(1), 0u);
  EXPECT_EQ(game_.status, 1);
  base::CopyTerminated(param_.appVersion, "01.03");
  EXPECT_EQ(CheckGame(2), 0u);
  EXPECT_EQ(game_.status, 0) << "it has been installed meanwhile";
  EXPECT_THAT(patch.requests.Rest(), SizeIs(1));

  patch.Set(Response(410));
  CheckGame();
  EXPECT_EQ(CheckGame(2), 0x80412808u);
  EXPECT_EQ(CheckGame(3), 0u);
  EXPECT_EQ(CheckGame(2), 0x80182247u);
}

TEST_F(GameCheckTest, IsCancelledForGood) {
  Start();
  const std::jthread canceller = CancelAt(patch);
  EXPECT_EQ(CheckGame(), 0x8018224au);
  EXPECT_EQ(CheckGame(), 0x80182614u);
}

TEST_F(GameCheckTest, QueuesEachTitleOnceAndEndsWithTheService) {
  Start();
  patch.Set(kSilence);
  EXPECT_EQ(kroUpsrvUpdateCheckRequestCheckGameInt(&param_), 0);
  ASSERT_THAT(patch.requests.Next(1), SizeIs(1));
  for (int i = 0; i < 128; ++i) {
    base::CopyTerminated(param_.titleId, std::to_string(i / 2));
    EXPECT_EQ(kroUpsrvUpdateCheckRequestCheckGameInt(&param_), 0);
  }
  base::CopyTerminated(param_.titleId, "64");
  EXPECT_EQ(Code(kroUpsrvUpdateCheckRequestCheckGameInt(&param_)), 0x80182249u);
  TearDown();
  EXPECT_EQ(Code(events_.Rest().at(0).errorCode), 0x8018224au);
}

// The functions of game_update.h, which the service calls.
class GameUpdateTest : public CoreTest {
 protected:
  GameUpdateTest() {
    StartLowerFloors(device);
    init_.allocate = [](uint32_t size) { return blocks_left-- > 0 ? malloc(size) : nullptr; };
    init_.free = [](void* block) { free(block); };
    base::CopyTerminated(init_.contentId, kContentId);
  }

  static inline int blocks_left = 100;
  KroGameUpdateInitParamInternal init_ = {};
  KroGameUpdateHandleInternal check_;
  KroGameUpdateResultInternal found_;
};

TEST_F(GameUpdateTest, RemembersAnAbortBeforeTheRun) {
  ASSERT_EQ(kroGameUpdateInitInternal(&init_, &check_), 0);
  EXPECT_EQ(kroGameUpdateAbortInternal(&check_), 0);
  EXPECT_EQ(Code(kroGameUpdateRunInternal(&check_, &found_)), 0x8041280cu);
  EXPECT_EQ(kroGameUpdateTermInternal(&check_), 0);
  EXPECT_EQ(Code(kroGameUpdateTermInternal(&check_)), 0x80412801u);
  EXPECT_EQ(patch_server.connections(), 0);
}

TEST_F(GameUpdateTest, TermEndsARunAndWaitsForIt) {
  patch.Set(kSilence);
  ASSERT_EQ(kroGameUpdateInitInternal(&init_, &check_), 0);
  const std::jthread run(
      [&] { EXPECT_EQ(Code(kroGameUpdateRunInternal(&check_, &found_)), 0x8041280cu); });
  patch.requests.Next(1);
  EXPECT_EQ(Code(kroGameUpdateRunInternal(&check_, &found_)), 0x8041280bu);
  EXPECT_EQ(kroGameUpdateTermInternal(&check_), 0);
}

TEST_F(GameUpdateTest, SurvivesEveryLackOfMemory) {
  patch.Set(Response(200, PatchFile(Package("01.01") + Package("01.02") + Package("01.03"))));
  for (int blocks = 0;; ++blocks) {
    blocks_left = blocks;
    int32_t result = kroGameUpdateInitInternal(&init_, &check_);
    if (result == 0) result = kroGameUpdateRunInternal(&check_, &found_);
    kroGameUpdateTermInternal(&check_);
    if (result == 0) break;
    ASSERT_EQ(Code(result), 0x80412881u);
  }
  EXPECT_EQ(found_.packageCount, 3u);
}

}  // namespace
