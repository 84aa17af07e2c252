// The push client: reading a notification, beside RapidJSON; and, on the whole process, the time
// from a notification to its boot request and what an idle channel costs.
#include <gtest/gtest.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>
#include <sys/inotify.h>

#include <algorithm>
#include <map>
#include <thread>

#include "support/child_process.h"
#include "support/online_device.h"
#include "yn_push/channel/memory.h"
#include "yn_push/service/contents.h"

namespace {

using namespace kro::yn;
using namespace std::chrono_literals;

std::string Notification(size_t size) {
  std::string text = R"({"method":3001,"dataType":"yn:service:remoteDownload:new",)"
                     R"("to":{"accountId":1234605616436477953,"onlineId":"Anna"},"body":{"data":{)";
  for (int i = 0; text.size() + 60 < size; ++i) {
    text += "\"item" + std::to_string(i) + R"(":"XX0000-KXTA00001_00-0000000000000001",)";
  }
  return text + R"("last":1}}})";
}

// Both return the length of the payload's text.
size_t ReadOurs(const std::string& text) {
  IntrusivePtr<push::PushPacket> packet(new (*kroYnPushMemoryGetAllocator()) push::PushPacket);
  push::Contents contents;
  if (push::PushPacket::Parse(packet.get(), text.data(), text.size()) < 0) return 0;
  return contents.ParseNotificationPacket(*packet) < 0 ? 0 : contents.data_length;
}

size_t ReadPeer(const std::string& text) {
  rapidjson::Document packet;
  packet.Parse(text.data(), text.size());
  if (packet["method"].GetInt() != 3001 || !packet["dataType"].IsString() ||
      !packet["to"]["accountId"].IsUint64() || !packet["to"]["onlineId"].IsString()) {
    return 0;
  }
  rapidjson::StringBuffer payload;
  rapidjson::Writer writer(payload);
  packet["body"]["data"].Accept(writer);
  return payload.GetSize();
}

// In microseconds of processor time, the best of several runs.
double TimeOf(size_t (*read)(const std::string&), const std::string& text) {
  const size_t count = 4'000'000 / text.size();
  clock_t best = CLOCKS_PER_SEC;
  for (int run = 0; run < 9; ++run) {
    const clock_t start = clock();
    for (size_t i = 0; i < count; ++i) EXPECT_GT(read(text), 0u);
    best = std::min(best, clock() - start);
  }
  return 1e6 * best / CLOCKS_PER_SEC / count;
}

TEST(PushBench, ReadingANotification) {
  ASSERT_EQ(kroYnPushMemoryInit(0x80000), 0);
  for (const size_t size : {500, 16000}) {
    const std::string text = Notification(size);
    ASSERT_EQ(ReadOurs(text), ReadPeer(text));
    const double ours = TimeOf(ReadOurs, text);
    printf("%zu bytes take %.1f us\n", size, ours);
    printf("notification of %zu bytes: %.2f times the peer's time\n", size,
           ours / TimeOf(ReadPeer, text));
  }
}

// How often each thread has gone to sleep, by "NAME ID".
std::map<std::string, long> Sleeps(pid_t process) {
  std::map<std::string, long> sleeps;
  for (const auto& thread :
       std::filesystem::directory_iterator("/proc/" + std::to_string(process) + "/task")) {
    const std::string status = ReadFile(thread.path() / "status");
    const std::string name = status.substr(6, status.find('\n') - 6);
    sleeps[name + " " + thread.path().filename().string()] =
        atol(&status[status.find(':', status.find("\nvoluntary")) + 1]);
  }
  return sleeps;
}

TEST(PushBench, TheWholeProcess) {
  lab::OnlineService service;
  OnlineDevice device(SettingChanges{{"UpdateTimer", "86400"}});
  ChildProcess process(RYX_CORE);
  ASSERT_EQ(service.Await("bind").size(), 1u);

  const base::Descriptor changes(inotify_init1(IN_CLOEXEC));
  inotify_add_watch(changes.get(), device.folder().c_str(), IN_MODIFY);
  std::vector<std::chrono::duration<double, std::milli>> times;
  for (int i = 0; i < 201; ++i, std::this_thread::sleep_for(5ms)) {
    const auto start = std::chrono::steady_clock::now();
    service.Send(Notification(500));
    char event[4096];
    ASSERT_GT(read(changes.get(), event, sizeof event), 0);
    times.push_back(std::chrono::steady_clock::now() - start);
  }
  std::ranges::sort(times);
  printf("From the order to the service to the boot request: %.2f ms in the median\n",
         times[times.size() / 2].count());

  std::this_thread::sleep_for(500ms);
  std::map<std::string, long> before = Sleeps(process.pid());
  std::this_thread::sleep_for(10s);
  for (const auto& [thread, sleeps] : Sleeps(process.pid())) {
    printf("%s wakes %ld times in 10 idle seconds\n", thread.c_str(), sleeps - before[thread]);
  }
}

}  // namespace
