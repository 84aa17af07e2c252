// The whole process with the lab's online service, in real time. Measures its start; the time from
// the address to the push channel, compared with libcurl and libwebsockets; the time from a
// packet's arrival to the boot request, compared with a bare reader that appends a line and syncs
// it; and what the process costs when it is idle, during the number of seconds in the environment
// variable IDLE_SECONDS.
#include <arpa/inet.h>
#include <curl/curl.h>
#include <libwebsockets.h>
#include <linux/if_ether.h>
#include <linux/if_packet.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <sys/inotify.h>
#include <sys/ioctl.h>

#include <map>
#include <thread>

#include "curl_token_client.h"
#include "lab/network_lab.h"
#include "peer_ratio.h"
#include "support/child_process.h"
#include "support/online_device.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::system_clock;  // the clock of a packet's time stamp
using Seconds = std::chrono::duration<double>;

const SettingChanges kCheckOnceADay = {{"UpdateTimer", "86400"}};

void Check(bool good) {
  if (!good) throw std::runtime_error("a call has failed");
}

Clock::time_point WhenPrinted(ChildProcess& process, const std::string& text) {
  if (!process.WaitFor(text)) throw std::runtime_error(text + " is not in\n" + process.output());
  return Clock::now();
}

void AppendLine(const std::filesystem::path& path) {
  const base::Descriptor file(open(path.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0644));
  Check(write(file.get(), "1 01000010\n", 11) == 11 && fsync(file.get()) == 0);
}

// A push channel made with libwebsockets. It appends a line to `lines` for each message.
class PeerChannel {
 public:
  explicit PeerChannel(std::filesystem::path lines) : lines_(std::move(lines)) {
    UseTheLabsNameServer();
    lws_set_log_level(0, nullptr);
    const std::string authority = lab::ListedAuthority(0).certificate;
    lws_context_creation_info info = {};
    info.port = CONTEXT_PORT_NO_LISTEN;
    info.protocols = protocols_;
    info.options = LWS_SERVER_OPTION_DO_SSL_GLOBAL_INIT;
    info.client_ssl_ca_mem = authority.data();
    info.client_ssl_ca_mem_len = authority.size();
    info.http_proxy_address = "";
    info.user = this;
    Check((context_ = lws_create_context(&info)) != nullptr);
  }
  ~PeerChannel() { lws_context_destroy(context_); }

  void Connect() {
    lws_client_connect_info info = {};
    info.context = context_;
    info.address = info.host = "ws.yn.online.lab";
    info.port = 443;
    info.path = "/yn/pushNotification";
    info.protocol = protocols_[0].name;
    info.ssl_connection = LCCSCF_USE_SSL;
    Check(lws_client_connect_via_info(&info) != nullptr);
    while (answer_.empty()) lws_service(context_, 0);
    if (answer_ != "101") throw std::runtime_error(answer_);
  }

  void Listen(std::stop_token stop) {
    const std::stop_callback wake(stop, [this] { lws_cancel_service(context_); });
    while (!stop.stop_requested()) lws_service(context_, 0);
  }

 private:
  static int OnEvent(lws* socket, lws_callback_reasons reason, void*, void* in, size_t size) {
    PeerChannel& self = *static_cast<PeerChannel*>(lws_context_user(lws_get_context(socket)));
    if (reason == LWS_CALLBACK_CLIENT_APPEND_HANDSHAKE_HEADER) {
      char*& at = *static_cast<char**>(in);
      at += snprintf(at, size, "Authorization: Bearer %s\r\n", lab::kAnnasAccessToken);
    } else if (reason == LWS_CALLBACK_CLIENT_ESTABLISHED) {
      self.answer_ = "101";
      lws_cancel_service(self.context_);
    } else if (reason == LWS_CALLBACK_CLIENT_CONNECTION_ERROR) {
      self.answer_ = in != nullptr ? static_cast<char*>(in) : "no connection";
    } else if (reason == LWS_CALLBACK_CLIENT_RECEIVE) {
      AppendLine(self.lines_);
    }
    return 0;
  }

  const std::filesystem::path lines_;
  const lws_protocols protocols_[2] = {{"yn-pushpacket", OnEvent, 0, 0, 0, nullptr, 0}, {}};
  lws_context* context_;
  std::string answer_;
};

// Returns the time from the arrival at eth0 of the packet that `send` causes to the next write to
// `lines`.
double SecondsToLine(const std::filesystem::path& lines, const std::function<void()>& send) {
  constexpr ssize_t kLongerThanAnAck = 100;
  AppendLine(lines);
  const base::Descriptor changes(inotify_init1(IN_CLOEXEC));
  inotify_add_watch(changes.get(), lines.c_str(), IN_MODIFY);
  const base::Descriptor wire(socket(AF_PACKET, SOCK_RAW | SOCK_CLOEXEC, 0));
  sockaddr_ll eth0 = {};
  eth0.sll_family = AF_PACKET;
  eth0.sll_protocol = htons(ETH_P_ALL);
  eth0.sll_ifindex = if_nametoindex("eth0");
  Check(bind(wire.get(), reinterpret_cast<sockaddr*>(&eth0), sizeof eth0) == 0);
  timespec arrival;
  ioctl(wire.get(), SIOCGSTAMPNS, &arrival);  // the first call turns the stamps on

  std::vector<double> times;
  for (char buffer[2048]; times.size() < 25;) {
    const std::jthread sender([&] {
      std::this_thread::sleep_for(8ms);
      send();
    });
    Check(read(changes.get(), buffer, sizeof buffer) > 0);
    const Clock::time_point written = Clock::now();
    for (ssize_t size; (size = recv(wire.get(), buffer, sizeof buffer, MSG_DONTWAIT)) >= 0;) {
      if (size > kLongerThanAnAck) Check(ioctl(wire.get(), SIOCGSTAMPNS, &arrival) == 0);
    }
    const Seconds time = written.time_since_epoch() - 1s * arrival.tv_sec - 1ns * arrival.tv_nsec;
    times.push_back(time.count());
  }
  return Median(times);
}

struct ThreadUse {
  long sleeps;
  std::chrono::nanoseconds processor_time;
};

long StatusNumber(const std::string& status, const std::string& name) {
  return atol(&status[status.find("\n" + name + ":") + name.size() + 2]);
}

// Returns the use of each thread, under the key "NAME ID".
std::map<std::string, ThreadUse> UseOfThreads(const std::filesystem::path& process) {
  std::map<std::string, ThreadUse> uses;
  for (const auto& thread : std::filesystem::directory_iterator(process / "task")) {
    const std::string status = ReadFile(thread.path() / "status");
    const std::string name = status.substr(6, status.find('\n') - 6);
    uses[name + " " + thread.path().filename().string()] = {
        StatusNumber(status, "voluntary_ctxt_switches"),
        1ns * std::stol(ReadFile(thread.path() / "schedstat"))};
  }
  return uses;
}

// These are tests only because the lab's `main` runs tests inside the lab's network.
class Console : public testing::Test {
 protected:
  void Connect() {
    const size_t binds = service_.Requests("bind").size();
    process_.emplace(RYX_CORE);
    Check(service_.Await("bind", binds + 1).size() > binds);
    std::this_thread::sleep_for(200ms);
  }

  lab::OnlineService service_;
  const OnlineDevice device_{kCheckOnceADay};
  const std::filesystem::path boot_requests_ = device_.folder() / "boot_requests";
  std::optional<ChildProcess> process_;
};

TEST_F(Console, StartsAndConnects) {
  std::vector<double> starts;
  const auto ours = [&] {
    lab::Run("ip -n world link set srv0 down");  // no address before the start is over
    const Clock::time_point started = Clock::now();
    process_.emplace(RYX_CORE);
    starts.push_back(Seconds(WhenPrinted(*process_, "Completed initialization") - started).count());
    const size_t binds = service_.Requests("bind").size();
    const std::jthread plug([] { lab::Run("ip -n world link set srv0 up"); });
    const Clock::time_point address = WhenPrinted(*process_, "network ready");
    const Seconds time = WhenPrinted(*process_, "YnPush Established.") - address;
    service_.Await("bind", binds + 1);
    process_.reset();  // once it is killed, the peer can use its address
    return time.count();
  };
  const auto theirs = [&] {
    CurlTokenClient curl;
    PeerChannel channel(boot_requests_);
    const Clock::time_point begun = Clock::now();
    Check(curl.Get("http://eu.update.online.lab/update/kx9/list/eu/kx9-updatelist.xml") &&
          curl.NewToken() &&
          curl.Get("https://base.yn.online.lab/asm/v1/apps/me/baseUrls/pushNotification") &&
          curl.Get("https://push.yn.online.lab/yn/serveraddr?version=1.1"));
    channel.Connect();
    return Seconds(Clock::now() - begun).count();
  };
  ComparePairs("address to push channel", "libcurl and libwebsockets", ours, theirs);
  printf("| start | | %.0f ms |\n", 1000 * Median(starts));
}

TEST_F(Console, BootsForANotification) {
  const auto push = [this] { service_.Push("yn:service:remoteDownload:new"); };
  const auto ours = [&] {
    Connect();
    const double seconds = SecondsToLine(boot_requests_, push);
    process_.reset();
    return seconds;
  };
  const auto theirs = [&] {
    PeerChannel channel(boot_requests_);
    channel.Connect();
    const std::jthread listener([&](std::stop_token stop) { channel.Listen(stop); });
    return SecondsToLine(boot_requests_, push);
  };
  ComparePairs("notification to boot request", "libwebsockets", ours, theirs);
}

TEST_F(Console, BootsForADatagram) {
  constexpr std::string_view kWake =
      "WAKEUP * HTTP/1.1\nclient-type:dr\nauth-type:R\nuser-credential:12345678\n";
  const sockaddr_in console = {AF_INET, htons(987), {inet_addr("10.7.0.50")}, {}};
  const auto* const address = reinterpret_cast<const sockaddr*>(&console);
  base::Descriptor companion;
  lab::InWorld(
      [&] { companion = base::Descriptor(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0)); });
  const auto wake = [&] {
    Check(sendto(companion.get(), kWake.data(), kWake.size(), 0, address, sizeof console) > 0);
  };
  const auto ours = [&] {
    Connect();
    const double seconds = SecondsToLine(boot_requests_, wake);
    process_.reset();
    return seconds;
  };
  const auto theirs = [&] {
    const base::Descriptor bare(socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0));
    Check(bind(bare.get(), address, sizeof console) == 0);
    const std::jthread listener([&] {
      for (char text[4096]; recv(bare.get(), text, sizeof text, 0) > 0;) AppendLine(boot_requests_);
    });
    const double seconds = SecondsToLine(boot_requests_, wake);
    shutdown(bare.get(), SHUT_RD);
    return seconds;
  };
  ComparePairs("wake datagram to boot request", "a bare reader", ours, theirs);
}

TEST_F(Console, Idles) {
  const char* const asked = getenv("IDLE_SECONDS");
  const std::chrono::seconds watched(asked != nullptr ? atoi(asked) : 5);
  Connect();
  const std::filesystem::path process = "/proc/" + std::to_string(process_->pid());
  std::map<std::string, ThreadUse> before = UseOfThreads(process);
  std::this_thread::sleep_for(watched);
  long sleeps = 0;
  Seconds used{};
  for (const auto& [thread, use] : UseOfThreads(process)) {
    const long own_sleeps = use.sleeps - before[thread].sleeps;
    printf("%s wakes %ld times\n", thread.c_str(), own_sleeps);
    sleeps += own_sleeps;
    used += use.processor_time - before[thread].processor_time;
  }
  printf("| idle: wakes of its threads a second | | %.1f |\n", 1.0 * sleeps / watched.count());
  printf("| idle: processor time | | %.2f %% of a core |\n", 100 * used / watched);
  printf("| idle: resident memory | | %.0f MB |\n",
         StatusNumber(ReadFile(process / "status"), "VmRSS") / 1024.0);
}

}  // namespace
