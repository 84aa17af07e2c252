// The push client: reading a notification, beside RapidJSON.
#include <benchmark/benchmark.h>
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <string>

#include "yn_push/channel/memory.h"
#include "yn_push/service/contents.h"

namespace {

using namespace kro::yn;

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
    for (size_t i = 0; i < count; ++i) benchmark::DoNotOptimize(read(text));
    best = std::min(best, clock() - start);
  }
  return 1e6 * best / CLOCKS_PER_SEC / count;
}

}  // namespace

int main() {
  if (kroYnPushMemoryInit(0x80000) != 0) return 1;
  for (const size_t size : {500, 16000}) {
    const std::string text = Notification(size);
    if (ReadOurs(text) != ReadPeer(text)) return 1;
    const double ours = TimeOf(ReadOurs, text);
    printf("%zu bytes take %.1f us\n", size, ours);
    printf("notification of %zu bytes: %.2f times the peer's time\n", size,
           ours / TimeOf(ReadPeer, text));
  }
}
