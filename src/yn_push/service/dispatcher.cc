#include "yn_push/service/dispatcher.h"

#include <string_view>

#include "base/text.h"
#include "yn/ynext/panic.h"
#include "yn_push/channel/id_counter.h"
#include "yn_push/service/contents.h"

namespace kro::yn::push {
namespace {

IdCounter callback_ids;

Ctl& TheCtl() {
  Ctl* const ctl = Ctl::GetInstance();
  KRO_YN_ASSERT(ctl != nullptr);
  return *ctl;
}

}  // namespace

int32_t Dispatcher::Init() { return TheCtl().RegisterHandler(this); }

void Dispatcher::Terminate() {
  TheCtl().UnregisterHandler(this);
  base::Lock hold(mutex_);
  notifications_.Clear();
  communications_.Clear();
  queries_.Clear();
}

int32_t Dispatcher::RegisterHulNotificationPacketCallback(
    const char* data_type, uint32_t flags, KroYnPushHulNotificationPacketCallback callback,
    void* argument, int32_t* id) {
  if ((flags & (KRO_YN_PUSH_MATCH_PREFIX | KRO_YN_PUSH_MATCH_EXACT)) == 0) {
    return KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
  }
  NotificationEntry entry = {{callback, argument, callback_ids.Next()},
                             (flags & KRO_YN_PUSH_MATCH_PREFIX) != 0};
  const std::string_view text = data_type;
  if (text.size() > KRO_YN_PUSH_DATA_TYPE_MAX_LENGTH) return KRO_YN_PUSH_ERROR_INVALID_ARGUMENT;
  base::CopyTerminated(entry.data_type.data, text);
  base::Lock hold(mutex_);
  return notifications_.Add(entry, id);
}

int32_t Dispatcher::RegisterServiceCommunicationPacketCallback(
    KroYnPushServiceCommunicationPacketCallback callback, void* argument, int32_t* id) {
  base::Lock hold(mutex_);
  return communications_.Add({callback, argument, callback_ids.Next()}, id);
}

int32_t Dispatcher::RegisterServiceQueryRequestPacketCallback(
    KroYnPushServiceQueryRequestPacketCallback callback, void* argument, int32_t* id) {
  base::Lock hold(mutex_);
  return queries_.Add({callback, argument, callback_ids.Next()}, id);
}

int32_t Dispatcher::UnregisterHulNotificationPacketCallback(int32_t id) {
  base::Lock hold(mutex_);
  return notifications_.Remove(id);
}

int32_t Dispatcher::UnregisterServiceCommunicationPacketCallback(int32_t id) {
  base::Lock hold(mutex_);
  return communications_.Remove(id);
}

int32_t Dispatcher::UnregisterServiceQueryRequestPacketCallback(int32_t id) {
  base::Lock hold(mutex_);
  return queries_.Remove(id);
}

void Dispatcher::onReceiveNotificationPacket(int32_t, const PushPacket& packet) {
  Contents in;
  if (in.ParseNotificationPacket(packet) < 0 || in.has_communication_id) return;
  const std::string_view type = in.data_type.data;
  base::Lock hold(mutex_);
  notifications_.ForEach([&](const NotificationEntry& entry) {
    if (entry.is_prefix ? type.starts_with(entry.data_type.data) : type == entry.data_type.data) {
      entry.callback(&in.to, in.from.accountId != 0 ? &in.from : nullptr, &in.data_type,
                     in.data.get(), in.data_length, entry.argument);
    }
  });
}

void Dispatcher::onReceiveCommunicationPacket(int32_t, const PushPacket& packet) {
  Contents in;
  if (in.ParseCommunicationPacket(packet) < 0) return;
  base::Lock hold(mutex_);
  communications_.ForEach([&](const auto& entry) {
    entry.callback(&in.to, &in.from, &in.communication_id, &in.data_type, in.data.get(),
                   in.data_length, entry.argument);
  });
}

void Dispatcher::onReceiveQueryRequestPacket(int32_t, const PushPacket& packet) {
  Contents in;
  if (in.ParseQueryRequestPacket(packet) < 0) return;
  base::Lock hold(mutex_);
  queries_.ForEach([&](const auto& entry) {
    entry.callback(&in.to, &in.from, &in.from_id, in.to_communication_id(), in.tran_id.GetStr(),
                   in.query_type, &in.data_type, in.data.get(), in.data_length, entry.argument);
  });
}

void Dispatcher::onReceiveQueryResponsePacket(int32_t request_id, const QueryCallback& callback,
                                              int32_t result, const PushPacket* response) {
  if (callback.function == nullptr) return;
  Contents in;
  const int32_t error = response != nullptr ? in.ParseQueryResponsePacket(*response)
                        : result < 0        ? result
                                            : KRO_YN_PUSH_ERROR_UNKNOWN;
  base::Lock hold(mutex_);
  if (error < 0) {
    callback.function(request_id, nullptr, nullptr, nullptr, nullptr, KRO_YN_PUSH_QUERY_TYPE_NONE,
                      error, KRO_YN_PUSH_ERROR_SOURCE_NONE, -1, nullptr, nullptr, 0,
                      callback.argument);
  } else {
    callback.function(request_id, &in.to, &in.from, &in.from_id, in.to_communication_id(),
                      in.query_type, result, in.error_source, in.return_code, &in.data_type,
                      in.data.get(), in.data_length, callback.argument);
  }
}

}  // namespace kro::yn::push
