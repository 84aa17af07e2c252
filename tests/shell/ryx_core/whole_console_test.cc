// The whole process with the lab's online service. Whatever servers, networks and files do to it,
// the process must keep running, and must still boot the main processor for a notification.
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <sys/resource.h>

#include <list>
#include <optional>
#include <random>
#include <thread>

#include "base/text.h"
#include "lab/network_lab.h"
#include "platform/deployment.h"
#include "shell/ryx_core/heap_probe.h"
#include "support/child_process.h"
#include "support/eventually.h"
#include "support/online_device.h"
#include "support/other_router.h"
#include "support/stored_task.h"

namespace {

using namespace std::chrono_literals;
namespace fs = std::filesystem;
using testing::HasSubstr;
using testing::Not;

constexpr auto kLongestStop = 1s * kSlowdown;

// SOAK=10 makes the random tests ten times as long.
int Rounds(int usual) { return usual * (getenv("SOAK") != nullptr ? atoi(getenv("SOAK")) : 1); }

class WholeConsoleTest : public testing::Test {
 protected:
  WholeConsoleTest() {
    char played[32];
    const time_t now = time(nullptr);
    strftime(played, sizeof played, "%F %T.000", gmtime(&now));
    WriteFile(device_.user_partition() / "system/updater/ryx/appdb.json",
              R"([{"TITLE_ID":"KXTA00001","CONTENT_ID":"XX0000-KXTA00001_00-0000000000000001",)"
              R"("TITLE":"Demo","APP_VER":"01.01","LAST_ACCESS_TIME":")" +
                  std::string(played) + "\"}]");
    WriteStoredTask(device_, 1, StoredSystemUpdate(0x01650000));
  }

  // Starts the process. Its output goes to a file, so that it never has to wait for the test to
  // read it.
  void Start(
      const char* program = RYX_CORE, const std::function<void()>& in_child = [] {}) {
    fs::remove(device_.folder() / "boot_requests");
    const base::Descriptor log(open(log_.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_APPEND, 0600));
    process_.emplace(program, [&] { dup2(log.get(), 1), dup2(log.get(), 2), in_child(); });
  }

  void StartWithHeapProbe() {
    int ends[2];
    ASSERT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
    probe_ = base::Descriptor(ends[0]);
    const base::Descriptor its_end(ends[1]);
    // Without this setting, threads keep freed memory for themselves, and it would count as in use.
    setenv("GLIBC_TUNABLES", "glibc.malloc.tcache_count=0", 1);
    Start(PROBED_CORE, [&] { dup2(its_end.get(), kHeapProbeDescriptor); });
  }

  // Waits until the process's use of memory stops changing, and returns it.
  HeapUse HeapsAtRest() const {
    HeapUse use = {};
    EXPECT_TRUE(Eventually([&] {
      const HeapUse before = use;
      std::this_thread::sleep_for(100ms);
      return send(probe_.get(), "?", 1, MSG_NOSIGNAL) == 1 &&
             read(probe_.get(), &use, sizeof use) == sizeof use && use == before;
    }));
    return use;
  }

  // Stops the process, checks its output, and returns how long it took to stop.
  std::chrono::nanoseconds Stop() {
    const auto start = std::chrono::steady_clock::now();
    process_->Signal(SIGTERM);
    EXPECT_EQ(process_->Wait(), 0) << Log();
    const auto took = std::chrono::steady_clock::now() - start;
    EXPECT_THAT("\n" + device_.BootRequests(), HasSubstr("\n0\n"));
    for (const char* never : {"Assertion in", "Sanitizer", "runtime error", "-token-of-"}) {
      EXPECT_THAT(Log(), Not(HasSubstr(never)));
    }
    for (const char* secret : {"coprocessor_client_secret", "development_client_secret",
                               "system_client_secret", "account_file_key", "patch_address_key"}) {
      EXPECT_THAT(Log(), Not(HasSubstr(*platform::DeployedText(secret))));
    }
    return took;
  }

  std::string Log() const { return ReadFile(log_); }
  bool HasPrinted(const std::string& text) const { return Log().find(text) != std::string::npos; }

  // Waits for a condition. Meanwhile the clocks run faster, so that retries and update checks come
  // sooner.
  testing::AssertionResult InTime(const std::function<bool()>& condition) {
    auto moved = std::chrono::steady_clock::now();
    const bool came = Eventually([&] {
      if (const auto now = std::chrono::steady_clock::now(); now - moved > 100ms) {
        moved = now;
        device_.PassTime(10s);
      }
      return condition();
    });
    return came ? testing::AssertionSuccess() : testing::AssertionFailure() << Log();
  }
  testing::AssertionResult Prints(const std::string& text) {
    return InTime([&] { return HasPrinted(text); }) << "lacks " << text;
  }

  // Sends notifications until one of them leads to a boot, or until the process has printed
  // `excuse`.
  testing::AssertionResult APushBoots(const std::string& excuse = "no excuse") {
    const size_t before = device_.BootRequests().size();
    return InTime([&] {
      try {
        service_->Push("yn:service:remoteDownload:new");
      } catch (const std::runtime_error&) {
        return HasPrinted(excuse);  // there is no channel
      }
      return device_.BootRequests().find("16 ", before) != std::string::npos;
    });
  }

  static void SendAsCompanion(const base::Descriptor& companion, std::string_view datagram) {
    const sockaddr_in console = {AF_INET, htons(987), {htonl(INADDR_LOOPBACK)}, {}};
    sendto(companion.get(), datagram.data(), datagram.size(), 0,
           reinterpret_cast<const sockaddr*>(&console), sizeof console);
  }

  static bool AnswersASearch() {
    const base::Descriptor companion(socket(AF_INET, SOCK_DGRAM | SOCK_NONBLOCK, 0));
    return Eventually([&] {
      char answer[200];
      SendAsCompanion(companion, "SRCH * HTTP/1.1\n");
      return recv(companion.get(), answer, sizeof answer, 0) > 0;
    });
  }

  static base::Descriptor ListenOn(uint16_t port) {
    base::Descriptor listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0));
    const int on = 1;
    setsockopt(listener.get(), SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    const sockaddr_in any = {AF_INET, htons(port), {}, {}};
    EXPECT_EQ(bind(listener.get(), reinterpret_cast<const sockaddr*>(&any), sizeof any), 0);
    EXPECT_EQ(listen(listener.get(), 10), 0);
    return listener;
  }

  ptrdiff_t Count(const char* what) const {
    return std::ranges::distance(
        fs::directory_iterator("/proc/" + std::to_string(process_->pid()) + "/" + what));
  }

  std::optional<lab::OnlineService> service_{std::in_place};
  const OnlineDevice device_{{{"UpdateCheck", "1"}, {"EthernetSecondaryDns", "10.7.0.2"}}};
  const fs::path log_ = device_.folder() / "log";
  std::optional<ChildProcess> process_;
  base::Descriptor probe_;
  std::minstd_rand random_;
};

TEST_F(WholeConsoleTest, ComesBackAfterEveryKindOfLoss) {
  // Runs `cut`, and waits until the next attempt to connect has failed as well.
  const auto fail_next_attempt = [&](const std::function<void()>& cut) {
    const size_t before = Log().size();
    cut();
    EXPECT_TRUE(InTime([&] {
      const std::string log = Log().substr(before);
      return log.find("YnPush Disconnected") != log.rfind("YnPush Disconnected");
    }));
  };
  const std::function<void()> losses[] = {
      [&] { service_->CutChannel(); },
      [&] { service_.emplace(); },
      [&] {
        // The second loss comes while the client is still connecting after the first.
        for (int time = 0; time < 2; ++time) {
          lab::Run("ip -n world link set srv0 down");
          std::this_thread::sleep_for(random_() % 150 * 1ms);
          lab::Run("ip -n world link set srv0 up");
          std::this_thread::sleep_for(random_() % 150 * 1ms);
        }
      },
      [&] {
        // There is no free descriptor.
        rlimit usual;
        ASSERT_EQ(prlimit(process_->pid(), RLIMIT_NOFILE, nullptr, &usual), 0);
        const rlimit none = {3, usual.rlim_max};
        ASSERT_EQ(prlimit(process_->pid(), RLIMIT_NOFILE, &none, nullptr), 0);
        fail_next_attempt([&] { service_->CutChannel(); });
        prlimit(process_->pid(), RLIMIT_NOFILE, &usual, nullptr);
      },
      [&] {
        // The name server doesn't answer.
        lab::Run("kill -STOP $(cat /run/router.pid)");
        fail_next_attempt([&] { service_->CutChannel(); });
        lab::Run("kill -CONT $(cat /run/router.pid)");
      },
      [&] {
        // The server takes connections, but never answers a TLS handshake.
        base::Descriptor silent_server;
        fail_next_attempt([&] {
          service_.reset();
          lab::InWorld([&] { silent_server = ListenOn(443); });
        });
        silent_server = {};
        service_.emplace();
      },
  };
  StartWithHeapProbe();
  ASSERT_TRUE(APushBoots());
  HeapUse heaps = {};
  ptrdiff_t threads = PTRDIFF_MAX, descriptors = PTRDIFF_MAX;
  for (int round = 0; round < Rounds(10); ++round) {
    SCOPED_TRACE(round);
    try {
      losses[round % std::size(losses)]();
    } catch (const std::runtime_error&) {
      // The console has only just noticed the previous loss, and there is no channel to cut yet.
    }
    ASSERT_TRUE(APushBoots());
    if (round < 3) {
      threads = round == 0 ? Count("task") : std::max(threads, Count("task"));
      descriptors = round == 0 ? Count("fd") : std::max(descriptors, Count("fd"));
    }
    if (round == 2) heaps = HeapsAtRest();
  }
  EXPECT_TRUE(Eventually([&] { return Count("task") <= threads && Count("fd") <= descriptors; }))
      << Count("task") << " threads after " << threads << ", " << Count("fd")
      << " descriptors after " << descriptors;
  // A few more bytes don't mean a leak: a block may contain a remainder that is too small for
  // another block, and malloc creates new arenas when several threads need memory at once.
  HeapUse now = {};
  EXPECT_GT(heaps.own_bytes, 0u);
  EXPECT_TRUE(Eventually([&] {
    now = HeapsAtRest();
    return now.own_bytes <= heaps.own_bytes + 32 && now.malloc_bytes <= heaps.malloc_bytes + 16384;
  })) << now.own_bytes
      << " bytes after " << heaps.own_bytes << ", and " << now.malloc_bytes << " of malloc after "
      << heaps.malloc_bytes;
  Stop();
}

class HostileServiceTest : public WholeConsoleTest,
                           public testing::WithParamInterface<std::string> {};

TEST_P(HostileServiceTest, IsOutlived) {
  const std::string name = GetParam();
  // The answers "token" and "info" identify the user. If they are wrong, the user may be signed
  // out, and then no notification can arrive.
  const std::string excuse =
      name == "token" || name == "info" ? "SIGNED_OUT user 0x10000001" : "none at all";
  for (const char* fault : {"half", "empty", "huge", "wrong-types", "nulls", "status-500",
                            "silence", "trickle", "reset"}) {
    SCOPED_TRACE(fault);
    if (name == "patch") service_->PublishPatch();
    service_->Misbehave(name, fault);
    const size_t asked = service_->Requests(name).size();
    Start();
    ASSERT_TRUE(InTime([&] { return service_->Requests(name).size() > asked; }));
    service_->Behave();
    ASSERT_TRUE(APushBoots(excuse));
    if (name == "patch") {
      ASSERT_TRUE(Prints("Type=3, size=128, error_code=0, result=1"));
    }
    Stop();
  }
}

INSTANTIATE_TEST_SUITE_P(, HostileServiceTest,
                         testing::Values("list", "token", "info", "base", "server", "channel",
                                         "bind", "patch"),
                         [](const auto& answer) { return answer.param; });

// All of this is allowed, and happens to real consoles. The lab is usually kinder.
TEST_F(WholeConsoleTest, GetsOnlineInEveryValidWorld) {
  constexpr char kNoUpdate[] =
      R"(<update_data_list><region id="eu"><system_vog version="01.610.001"><update_data>)"
      R"(<image size="1">http://eu.update.online.lab/p.vog</image>)"
      R"(</update_data></system_vog></region></update_data_list>)";
  std::list<OtherRouter> name_servers;
  const struct {
    const char* description;
    std::function<void()> begin;
    // The online service behaves again after so many requests with this name.
    const char* request = nullptr;
    size_t count = 1;
  } worlds[] = {
      {"The list of updates has moved to an address with https.",
       [&] {
         service_->Answer("list", 301, "");
         service_->AddHeader("list", "Location", "https://updates.online.lab/list");
         service_->Answer("/list", 200, kNoUpdate);
       }},
      {"A gateway once redirects a look-up to its maintenance page.",
       [&] {
         service_->Answer("base", 301, "");
         service_->AddHeader("base", "Location", "https://gateway.online.lab/maintenance");
       },
       "base"},
      {"A gateway once says that the token server is gone.",
       [&] { service_->Answer("token", 410, ""); }, "token"},
      {"The push service refuses the first token, with a code that nobody knows.",
       [&] {
         service_->Answer("bind", 0x201477,
                          R"({"method":1001,"tranId":"$tranId","returnCode":2102391})");
       },
       "token", 2},
      {"The first address of every host is dead.",
       [&] {
         // dnsmasq names the last one first.
         name_servers.emplace_back("10.7.0.50",
                                   "--address=/online.lab/10.9.0.1 --address=/online.lab/10.9.0.9");
       }},
      {"Whatever the server at the first address of every host is asked, it answers 500.",
       [&] {
         lab::Run("ip -n world address add 10.9.0.2/32 dev lo");
         service_->Misbehave("10.9.0.2", "status-500");
         name_servers.clear();
         name_servers.emplace_back("10.7.0.50",
                                   "--address=/online.lab/10.9.0.1 --address=/online.lab/10.9.0.2");
       }},
      {"The push server accepts the first channel, and then never answers.",
       [&] { service_->Misbehave("bind", "silence"); }, "channel", 2},
      {"The first name server refuses to answer.",
       [&] {
         name_servers.clear();
         name_servers.emplace_back("10.7.0.50", "--bind-interfaces --listen-address=10.7.0.1");
         lab::Run("ip -n world address add 10.7.0.2/24 dev srv0");
         name_servers.emplace_back("10.7.0.51",
                                   "--bind-interfaces --listen-address=10.7.0.2 "
                                   "--address=/online.lab/10.9.0.1");
       }},
  };
  for (const auto& world : worlds) {
    SCOPED_TRACE(world.description);
    world.begin();
    if (world.request != nullptr) {
      const size_t before = service_->Requests(world.request).size();
      Start();
      EXPECT_TRUE(
          InTime([&] { return service_->Requests(world.request).size() >= before + world.count; }));
      service_->Behave();
    } else {
      Start();
    }
    EXPECT_TRUE(APushBoots());
    Stop();
    service_->Behave();
  }
}

class DamagedConfTest : public WholeConsoleTest, public testing::WithParamInterface<bool> {};

TEST_P(DamagedConfTest, CostsOnlyWhatDependsOnTheLine) {
  const bool missing = GetParam();
  const std::string conf = ReadFile(device_.folder() / "device.conf");
  const std::string for_channel =
      "auth_host user_info_host base_url_host update_list_host "
      "coprocessor_client_secret account_file_key service_domain own_network";
  for (std::string_view rest = conf; !rest.empty();) {
    const std::string line(base::TakeUntil(&rest, '\n'));
    if (line.empty() || line.starts_with('#')) continue;
    const std::string name = line.substr(0, line.find(' '));
    // Any text is valid in these lines, so they can be missing but not malformed.
    if (!missing && (name.ends_with("_secret") || name == "service_domain")) continue;
    SCOPED_TRACE(name);
    WriteFile(device_.folder() / "device.conf",
              std::string(conf).replace(conf.find("\n" + line) + 1, line.size(),
                                        missing ? "" : name + " = a/b c"));
    Start();
    ASSERT_TRUE(Prints("Completed initialization"));
    EXPECT_TRUE(AnswersASearch());
    const bool needed = for_channel.find(name) != std::string::npos;
    if (needed || name.starts_with("patch_")) {
      EXPECT_TRUE(Prints("[device.conf] " + name + " is "));
    }
    if (!needed) {
      EXPECT_TRUE(APushBoots());
    }
    Stop();
  }
}

INSTANTIATE_TEST_SUITE_P(, DamagedConfTest, testing::Bool(), [](const auto& missing) {
  return missing.param ? "missing" : "malformed";
});

TEST_F(WholeConsoleTest, ADamagedFileCostsOnlyWhatDependsOnIt) {
  for (const std::string name : {"home/10000001/yn/account.dat", "home/10000001/yn/token.dat",
                                 "system/updater/ryx/appdb.json", "dreb/task/00000001/d1.pdb"}) {
    const fs::path file = device_.user_partition() / name;
    const std::string good = ReadFile(file);
    ASSERT_FALSE(good.empty()) << file;
    for (const size_t size : {std::string::npos, size_t{0}, good.size() / 2}) {
      SCOPED_TRACE(name + " " + std::to_string(size));
      WriteFile(file, good.substr(0, size));
      if (size == std::string::npos) fs::remove(file);
      Start();
      EXPECT_TRUE(Prints(name.starts_with("dreb") ? "Task 00000001 : not restored"
                                                  : name + " is not read"));
      EXPECT_TRUE(Prints("Type=2, size=128, error_code=0,"));
      EXPECT_TRUE(AnswersASearch());
      if (!name.starts_with("home")) {
        EXPECT_TRUE(APushBoots());
      }
      EXPECT_FALSE(HasPrinted("CRITICAL ERROR"));
      Stop();
    }
    WriteFile(file, good);
  }
}

TEST_F(WholeConsoleTest, WaitsForAServiceThatIsAbsentFromTheStart) {
  service_.reset();
  Start();
  ASSERT_TRUE(Prints("Type=2, size=128, error_code=0x8041"));
  EXPECT_TRUE(AnswersASearch());
  service_.emplace();
  EXPECT_TRUE(APushBoots());
  Stop();
}

TEST_F(WholeConsoleTest, DoesNotNeedAnybodyToReadItsLog) {
  int full_pipe[2];
  ASSERT_EQ(pipe2(full_pipe, O_CLOEXEC | O_NONBLOCK), 0);
  const base::Descriptor reader(full_pipe[0]), writer(full_pipe[1]);
  while (write(writer.get(), "x", 1) == 1) continue;
  fcntl(writer.get(), F_SETFL, 0);
  Start(RYX_CORE, [&] { dup2(writer.get(), 1), dup2(writer.get(), 2); });

  EXPECT_TRUE(APushBoots());
  const base::Descriptor companion(socket(AF_INET, SOCK_DGRAM, 0));
  SendAsCompanion(companion,
                  "WAKEUP * HTTP/1.1\nclient-type:i\nauth-type:R\nuser-credential:12345678\n");
  // The line needn't be the last one: notifications that were still on their way may cause more.
  EXPECT_TRUE(Eventually(
      [&] { return device_.BootRequests().find("\n2 01000010\n") != std::string::npos; }));
  EXPECT_LT(Stop(), kLongestStop);
}

TEST_F(WholeConsoleTest, StopsAtAnyMoment) {
  for (int round = 0; round < Rounds(10); ++round) {
    Start();
    ASSERT_TRUE(Eventually([&] { return HasPrinted("[KroRyxCore] hul/"); }));
    // Most of these moments are early in the start, when the most happens.
    std::this_thread::sleep_for(random_() % (2000 >> round % 10) * 1ms);
    EXPECT_LT(Stop(), kLongestStop);
    EXPECT_EQ(device_.BootRequests(), "0\n");
  }
}

}  // namespace
