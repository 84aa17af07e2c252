// The program pppd does the work. Its log shows what it is doing, and its exit status why it has
// ended.
#include "platform/net/pppoe.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <poll.h>
#include <signal.h>
#include <sys/prctl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

#include "base/descriptor.h"
#include "base/mutex.h"
#include "platform/net/own_network.h"

namespace platform {
namespace {

using namespace std::chrono_literals;

using enum PppoeStatus::Phase;
using enum PppoeStatus::Discovery;
using enum PppoeStatus::ErrorTag;

// Exit statuses of pppd.
constexpr int kNoKernelSupport = 4;
constexpr int kNoAgreement = 10;
constexpr int kPeerSilent = 15;
constexpr int kHangUp = 16;
constexpr int kLoginRefused = 19;

PppoeStatus::Link LinkStatus(int exit_status) {
  switch (exit_status) {
    case kNoAgreement:
      return PppoeStatus::kNoAgreement;
    case kLoginRefused:
      return PppoeStatus::kLoginRefused;
    case kPeerSilent:
    case kHangUp:
      return PppoeStatus::kLost;
    default:
      return PppoeStatus::kNoFailure;
  }
}

// Updates the status with the information in a line of the log.
void ReadLine(const std::string& line, PppoeStatus* status) {
  constexpr std::pair<std::string_view, PppoeStatus::Discovery> kSteps[] = {
      {"Timeout waiting for PADS", kAsking},
      {"PADO: ", kOfferError},
      {"PADS: ", kRefused},
      {"PPP session is ", kOpen}};
  for (const auto& [start, step] : kSteps) {
    if (line.starts_with(start)) status->discovery_state = step;
  }
  constexpr std::pair<std::string_view, PppoeStatus::ErrorTag> kTags[] = {
      {": Service-Name-Error", kServiceNameError},
      {": System-Error", kSystemError},
      {": Generic-Error", kGenericError}};
  for (const auto& [text, tag] : kTags) {
    if (line.find(text) != line.npos) status->error_tag = tag;
  }
  const std::pair<std::string_view, uint32_t*> addresses[] = {
      {"local  IP address ", &status->address},
      {"remote IP address ", &status->peer},
      {"primary   DNS address ", &status->dns_servers[0]},
      {"secondary DNS address ", &status->dns_servers[1]}};
  for (const auto& [start, address] : addresses) {
    if (line.starts_with(start)) inet_pton(AF_INET, line.c_str() + start.size(), address);
  }
}

// A pipe whose ends are closed in every program that this process starts.
struct Pipe {
  Pipe() {
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) return;
    out = base::Descriptor(ends[0]);
    in = base::Descriptor(ends[1]);
  }
  base::Descriptor out;
  base::Descriptor in;
};

std::vector<std::string> CommandOf(const PppoeSettings& settings, int password) {
  std::vector<std::string> command = {
      // These options override settings that the host may have for connections of its own.
      "pppd", "nodetach", "noauth", "nodefaultroute", "noipv6",
      // If the link breaks silently, this is noticed after half a minute.
      "lcp-echo-interval", "10", "lcp-echo-failure", "3", "plugin", "pppoe.so", settings.lower_name,
      "ifname", "pppoe0",
      // The password goes through a pipe, since every user of the host can read arguments.
      "user", settings.user, "plugin", "passwordfd.so", "passwordfd", std::to_string(password)};
  if (settings.ask_for_dns) command.emplace_back("usepeerdns");
  if (settings.mtu != 0) {
    const std::string mtu = std::to_string(settings.mtu);
    command.insert(command.end(), {"mtu", mtu, "mru", mtu});
  }
  return command;
}

class Connection {
 public:
  Connection() = default;
  Connection(const Connection&) = delete;
  Connection& operator=(const Connection&) = delete;

  ~Connection() {
    if (process_ < 0 || HasEnded()) return;
    kill(process_, SIGTERM);
    for (int i = 0; i < 500 && !HasEnded(); ++i) std::this_thread::sleep_for(10ms);
    if (HasEnded()) return;
    kill(process_, SIGKILL);
    waitpid(process_, nullptr, 0);
  }

  int32_t Start(const PppoeSettings& settings) {
    Pipe password;
    Pipe log;
    if (!password.in || !log.in) return ResultOf(-1);
    const std::string_view secret = settings.password;
    if (write(password.in.get(), secret.data(), secret.size()) < 0) return ResultOf(-1);
    password.in = {};

    std::vector<std::string> command = CommandOf(settings, password.out.get());
    std::vector<char*> arguments;
    for (std::string& argument : command) arguments.push_back(argument.data());
    arguments.push_back(nullptr);
    process_ = fork();
    if (process_ < 0) return ResultOf(-1);
    if (process_ == 0) Become(arguments.data(), log.in.get(), password.out.get());
    log_ = std::move(log.out);
    fcntl(log_.get(), F_SETFL, O_NONBLOCK);
    log.in = {};

    // If pppd can't work at all, it ends immediately. But on a busy machine, even that takes a
    // while, so first wait until it has written something, or has ended without output.
    pollfd first_word = {log_.get(), POLLIN, 0};
    poll(&first_word, 1, 2000);
    for (int i = 0; i < 20 && !HasEnded(); ++i) std::this_thread::sleep_for(10ms);
    if (exit_status_ == kNoProgram) return -kNoEntry;
    return exit_status_ == kNoKernelSupport ? -kNotSupported : 0;
  }

  PppoeStatus Status() {
    // Asks first whether the program has ended. If it has, the log is complete when it is read.
    const bool ended = HasEnded();
    ReadLog();
    if (ended) {
      status_.phase = kEnded;
      status_.link_status = LinkStatus(exit_status_);
    } else if (status_.phase == kConnecting && status_.peer != 0) {
      // The addresses come one line at a time, and nothing shows whether DNS servers will follow.
      std::this_thread::sleep_for(100ms);
      ReadLog();
      status_.phase = kConnected;
    }
    return status_;
  }

 private:
  static constexpr int kNoProgram = 127;

  // Runs in the new process and turns it into pppd. After a fork only simple system calls are safe.
  [[noreturn]] static void Become(char** arguments, int log, int password) {
    prctl(PR_SET_PDEATHSIG, SIGTERM);
    sigset_t none;
    sigemptyset(&none);
    sigprocmask(SIG_SETMASK, &none, nullptr);
    signal(SIGPIPE, SIG_DFL);
    dup2(open("/dev/null", O_RDONLY), STDIN_FILENO);
    dup2(log, STDOUT_FILENO);
    dup2(log, STDERR_FILENO);
    fcntl(password, F_SETFD, 0);
    execvp(arguments[0], arguments);
    _exit(kNoProgram);
  }

  bool HasEnded() {
    int status;
    if (exit_status_ < 0 && waitpid(process_, &status, WNOHANG) == process_) {
      exit_status_ = WIFEXITED(status) ? WEXITSTATUS(status) : 0;
    }
    return exit_status_ >= 0;
  }

  void ReadLog() {
    std::array<char, 4096> text;
    ssize_t size;
    while ((size = read(log_.get(), text.data(), text.size())) > 0) {
      unread_.append(text.data(), static_cast<size_t>(size));
    }
    size_t end;
    while ((end = unread_.find('\n')) != unread_.npos) {
      ReadLine(unread_.substr(0, end), &status_);
      unread_.erase(0, end + 1);
    }
  }

  pid_t process_ = -1;
  int exit_status_ = -1;
  base::Descriptor log_;
  std::string unread_;
  PppoeStatus status_;
};

base::Mutex connection_lock;
std::unique_ptr<Connection> connection GUARDED_BY(connection_lock);

}  // namespace

int32_t StartPppoe(const PppoeSettings& settings) {
  if (!OwnsNetwork()) return -kNotPermitted;
  base::Lock hold(connection_lock);
  if (connection != nullptr) return -kBusy;
  auto started = std::make_unique<Connection>();
  const int32_t result = started->Start(settings);
  if (result == 0) connection = std::move(started);
  return result;
}

int32_t GetPppoeStatus(PppoeStatus* status) {
  base::Lock hold(connection_lock);
  if (connection == nullptr) return -kNotConfigured;
  *status = connection->Status();
  return 0;
}

int32_t StopPppoe() {
  base::Lock hold(connection_lock);
  if (connection == nullptr) return -kNotConfigured;
  connection.reset();
  return 0;
}

}  // namespace platform
