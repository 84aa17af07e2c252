// The push client: reading a notification, compared with RapidJSON.
#include <rapidjson/document.h>
#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <string>

#include "peer_ratio.h"
#include "yn_push/channel/memory.h"
#include "yn_push/service/contents.h"

namespace {

using namespace kro::yn;

// Reads one notification with the push client and with RapidJSON, at two sizes. The text is built
// once per benchmark, and Read calls either reader through a function pointer and compares the
// payload length it returns. The push memory must be initialized first, as ReadOurs allocates its
// packet there.
std::string Notification(size_t size) {
  std::string text = R"({"method":3001,"dataType":"yn:service:remoteDownload:new",)"
                     R"("to":{"accountId":1234605616436477953,"onlineId":"Anna"},"body":{"data":{)";
  // An item with a three-digit number takes 49 bytes and the ending 11, together 60, so the text
  // stays below the wanted size.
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
  // RapidJSON asserts that a member exists, so these checks cover types and the method's value,
  // not absence.
  if (packet["method"].GetInt() != 3001 || !packet["dataType"].IsString() ||
      !packet["to"]["accountId"].IsUint64() || !packet["to"]["onlineId"].IsString()) {
    return 0;
  }
  rapidjson::StringBuffer payload;
  rapidjson::Writer writer(payload);
  // The writer leaves out white space. Notification has none either, so this length can equal that
  // of the payload as it was sent.
  packet["body"]["data"].Accept(writer);
  return payload.GetSize();
}

void Read(benchmark::State& state, size_t (*read)(const std::string&), size_t size) {
  const std::string text = Notification(size);
  const size_t payload = ReadPeer(text);
  for (auto _ : state) {
    if (read(text) != payload) state.SkipWithError("is not read");
  }
}

}  // namespace

int main(int argc, char** argv) {
  if (kroYnPushMemoryInit(0x80000) != 0) return 1;
  for (const size_t size : {500, 16000}) {
    const std::string work = "notification of " + std::to_string(size) + " bytes";
    benchmark::RegisterBenchmark(("ours/" + work).c_str(), Read, ReadOurs, size);
    benchmark::RegisterBenchmark(("RapidJSON/" + work).c_str(), Read, ReadPeer, size);
  }
  return RunAgainstPeers(argc, argv);
}
