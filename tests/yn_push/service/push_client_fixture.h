// The fixture of the push client's tests: the client runs with the real network control and account
// manager, and connects to the lab's online service.
#pragma once

#include <gmock/gmock.h>
#include <unistd.h>

#include <optional>
#include <sstream>
#include <thread>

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

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

inline constexpr KroYnOnlineId kAnna = {"Anna", 0, {}};
inline constexpr KroYnOnlineId kBen = {"Ben", 0, {}};
inline constexpr char kEstablished[] = "YnPush Established.\n";
inline constexpr char kDisconnected[] = "YnPush Disconnected. (code=";
inline const std::string kAuth =
    R"("auth":{"accessToken":")" + std::string(lab::kAnnasAccessToken) + "\"}";
inline const std::string kToAnna = R"("to":{"accountId":1,"onlineId":"Anna"})";
inline const std::string kFromCarl =
    R"("from":{"accountId":3,"onlineId":"Carl","opt":"abgb","platform":"KX9"})";

inline std::string Notification(const std::string& type, const std::string& members = kToAnna) {
  return R"({"method":3001,"dataType":")" + type + "\"," + members + "}";
}

inline std::string Hex(int32_t result) {
  return (std::ostringstream() << std::hex << result).str();
}

// Catches standard output in a file, which a test can read while other threads still write. The
// destructor prints what has been caught.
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
  // Makes the push client and starts what it needs, except for the updater.
  void Init() {
    ASSERT_EQ(kroKernelRyxInit(), 0);
    ASSERT_EQ(PowerControl::Init(), 0);
    ASSERT_EQ(kroUserServiceInitialize(nullptr), 0);
    ASSERT_EQ(netInit(), 0);
    ASSERT_EQ(kroYnArchInit(), 0);
    ASSERT_EQ(kroYnManagerHulInit(), 0);
    ASSERT_EQ(kroYnPushCoreInit(), 0);
    ASSERT_EQ(kroYnPushServiceInit(), 0);
    ASSERT_EQ(kroYnManagerHulInitSyncUsers(), 0);
  }
  // Starts the push client and then the updater, as the process does.
  void Start() {
    if (Ctl::GetInstance() == nullptr) Init();
    ASSERT_EQ(kroYnPushCoreStart(), 0);
    ASSERT_EQ(kroUpsrvInitializeInt(nullptr), 0);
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

  // Waits until `ended` sessions have ended and the client is waiting for its next attempt.
  bool AwaitsRetry(size_t ended) {
    return output_.Shows(kDisconnected, ended) &&
           Eventually([] { return ctl().GetState() == Ctl::STATE_RUNNING; });
  }

  // Checks that the next request with that name comes after `delay` and its random part, and not
  // before. A thread must be waiting for that time. On a slow machine, up to half a minute of it
  // may have passed already.
  testing::AssertionResult ComesAfter(std::chrono::seconds delay, const std::string& name) {
    const size_t before = Count(name);
    if (!AwaitTimedWait(std::max<std::chrono::nanoseconds>(delay - 30s, 1ms), delay * 3 / 2)) {
      return testing::AssertionFailure() << "Nobody waits to ask for " << name;
    }
    if (Count(name) != before) return testing::AssertionFailure() << name << " came too early";
    platform::PassTime(delay * 3 / 2);
    if (service_->Await(name, before + 1).size() > before) return testing::AssertionSuccess();
    return testing::AssertionFailure() << name << " did not come";
  }
  // Checks that a bind which gets no answer is repeated when it has timed out.
  testing::AssertionResult BindsAgainAfterSilence() {
    Heard();  // so that the pings have their answers
    return ComesAfter(60s, "bind");
  }
  // Lets time pass until the condition holds, but only between attempts: during one, its time limit
  // would run out.
  static bool RetriesUntil(const std::function<bool()>& condition) {
    return Eventually([&] {
      if (ctl().GetState() == Ctl::STATE_RUNNING) platform::PassTime(10s);
      return condition();
    });
  }
  // Lets time pass. Returns when the timers that were due have run, and the control thread has
  // processed the commands that they have posted.
  void LetPass(std::chrono::seconds time) {
    Inbox<int> passed;
    Timer last([&] { passed.Put(0); });  // all others that are due run before this one
    last.Start(time);
    platform::PassTime(time);
    passed.Next(1);
    AwaitControlThread();
  }
  // Waits until the control thread has processed all commands that were posted before.
  static void AwaitControlThread() {
    Inbox<int> done;
    int32_t id;
    const auto callback = [](const KroYnOnlineId*, int32_t, int32_t, void* inbox) {
      static_cast<Inbox<int>*>(inbox)->Put(0);
    };
    // The call fails when the heap is full. In that case, hardly anything could be posted either.
    if (ctl().SetPresenceOnline({"Nobody", 0, {}}, callback, &done, &id) == 0) done.Next(1);
  }
  // Waits until the established session has sent everything that it was given before.
  void AwaitSender(const KroYnOnlineId& user = kAnna) {
    const size_t before = Count("message");
    EXPECT_EQ(ctl().SendPacket(Message(1, KRO_YN_PUSH_QUERY_TYPE_NONE, user),
                               Request::TYPE_REQUEST_NO_RESPONSE),
              0);
    EXPECT_GT(service_->Await("message", before + 1).size(), before);
  }

  // Registers a callback that puts notifications into `heard_`, each as "NAME TYPE FROM DATA".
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
  // Waits until the callbacks have received everything that the service has sent so far, and
  // returns it.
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
    const auto login = KroYnManager::LoginSvc::GetInstance();
    KroYnManager::UserCall(*login, kAnna)->Login();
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

}  // namespace kro::yn::push
