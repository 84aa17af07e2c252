#include "yn_push/service/contents.h"

#include <algorithm>

#include "yn/ynext/json/json_doc_builder.h"
#include "yn_push/channel/memory.h"

namespace kro::yn::push {
namespace {

constexpr uint32_t kLargestPayload = 16384;

}  // namespace

int32_t Contents::ParseNotificationPacket(const PushPacket& packet) {
  const int32_t result = ParseAddresses(packet);
  return result < 0 ? result : ParsePayload(packet);
}

int32_t Contents::ParseCommunicationPacket(const PushPacket& packet) {
  return packet.HaveToCommId() ? ParseNotificationPacket(packet) : KRO_YN_PUSH_ERROR_BAD_MEMBER;
}

int32_t Contents::ParseQueryRequestPacket(const PushPacket& packet) {
  int32_t result = ParseQuery(packet);
  if (result >= 0) result = packet.GetTranId(&tran_id);
  return result < 0 ? result : ParsePayload(packet);
}

int32_t Contents::ParseQueryResponsePacket(const PushPacket& packet) {
  int32_t result = ParseQuery(packet);
  if (result >= 0 && packet.HaveErrorSource()) result = packet.GetErrorSource(&error_source);
  if (result >= 0 && packet.HaveReturnCode()) result = packet.GetReturnCode(&return_code);
  return result < 0 ? result : ParsePayload(packet);
}

int32_t Contents::ParseAddresses(const PushPacket& packet) {
  int32_t result = packet.GetToAddr(&to);
  if (result >= 0 && packet.HaveFromAddr()) result = packet.GetFromAddr(&from);
  has_communication_id = packet.HaveToCommId();
  if (result >= 0 && has_communication_id) result = packet.GetToCommId(&communication_id);
  return result;
}

int32_t Contents::ParseQuery(const PushPacket& packet) {
  int32_t result = ParseAddresses(packet);
  if (result >= 0) result = packet.GetFromAddrYnId(&from_id);
  return result < 0 ? result : packet.GetQueryType(&query_type);
}

int32_t Contents::ParsePayload(const PushPacket& packet) {
  if (const int32_t result = packet.GetDataType(&data_type); result < 0) return result;
  const JsonObject* const payload = packet.GetBodyData();
  if (payload == nullptr) return 0;
  const JsonDocBuilder builder(payload);
  const uint32_t size = std::min(builder.BuildBufSize(), kLargestPayload);
  data = AllocateBuffer(kroYnPushMemoryGetAllocator(), size);
  if (data == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  data_length = size - 1;
  return builder.Build(data.get(), size, nullptr);
}

}  // namespace kro::yn::push
