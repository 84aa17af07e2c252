// The dispatcher converts each received packet into plain records, and calls the callbacks that are
// registered for it. A packet that lacks a member, or for which there is no memory, is dropped
// without a log line.
//
// Callbacks for packets run on the receiving thread, and those for the result of a query on the
// session's thread. The dispatcher's lock is held while they run. It is recursive, so a callback
// may register and unregister callbacks.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "common_lib/frame/instance.h"
#include "yn_push/core/ctl.h"
#include "yn_push/service/callback_list.h"
#include "yn_push/service/yn_push.h"

// Called with a message from another user to a title. `data` is null if there is no payload. `from`
// is never null; if the packet names no sender, it holds zeros.
using KroYnPushServiceCommunicationPacketCallback =
    void (*)(const KroYnPushAddress* to, const KroYnPushAddress* from,
             const KroYnCommunicationId* to_communication_id, const KroYnPushDataType* data_type,
             const char* data, uint32_t data_length, void* argument);
// Called with another user's query. `to_communication_id` is null if the query isn't for a title,
// and `data` is null if there is no payload.
using KroYnPushServiceQueryRequestPacketCallback = void (*)(
    const KroYnPushAddress* to, const KroYnPushAddress* from, const KroYnPushAddressYnId* from_id,
    const KroYnCommunicationId* to_communication_id, const char* transaction_id,
    KroYnPushQueryType query_type, const KroYnPushDataType* data_type, const char* data,
    uint32_t data_length, void* argument);

namespace kro::yn::push {

class Dispatcher final : private Ctl::EventHandler {
 public:
  // Registers the dispatcher with the control object, which must exist and must not be running.
  int32_t Init();
  // Unregisters the dispatcher from the control object, which must exist and must not be running.
  // Removes all callbacks.
  void Terminate() EXCLUDES(mutex_);

  // Registers a callback for notifications (yn_push.h).
  int32_t RegisterHulNotificationPacketCallback(const char* data_type, uint32_t flags,
                                                KroYnPushHulNotificationPacketCallback callback,
                                                void* argument, int32_t* id);
  int32_t RegisterServiceCommunicationPacketCallback(
      KroYnPushServiceCommunicationPacketCallback callback, void* argument, int32_t* id);
  int32_t RegisterServiceQueryRequestPacketCallback(
      KroYnPushServiceQueryRequestPacketCallback callback, void* argument, int32_t* id);
  int32_t UnregisterHulNotificationPacketCallback(int32_t id);
  int32_t UnregisterServiceCommunicationPacketCallback(int32_t id);
  int32_t UnregisterServiceQueryRequestPacketCallback(int32_t id);

 private:
  template <typename Callback>
  struct Entry {
    Callback callback;
    void* argument;
    int32_t id;
  };
  struct NotificationEntry : Entry<KroYnPushHulNotificationPacketCallback> {
    bool is_prefix;
    KroYnPushDataType data_type = {};
  };

  void onSessionEvent(int32_t, Session::Event) override {}
  void onReceiveNotificationPacket(int32_t session_id, const PushPacket& packet) override;
  void onReceiveCommunicationPacket(int32_t session_id, const PushPacket& packet) override;
  void onReceiveQueryRequestPacket(int32_t session_id, const PushPacket& packet) override;
  void onReceiveQueryResponsePacket(int32_t request_id, const QueryCallback& callback,
                                    int32_t result, const PushPacket* response) override;

  base::RecursiveMutex mutex_;
  CallbackList<NotificationEntry> notifications_ GUARDED_BY(mutex_);
  CallbackList<Entry<KroYnPushServiceCommunicationPacketCallback>> communications_
      GUARDED_BY(mutex_);
  CallbackList<Entry<KroYnPushServiceQueryRequestPacketCallback>> queries_ GUARDED_BY(mutex_);
};

// The process's dispatcher, which exists from kroYnPushServiceInit to kroYnPushServiceTerm.
using TheDispatcher =
    frame::Instance<Dispatcher, frame::Refusals{
                                    .not_initialized = KRO_YN_PUSH_ERROR_NOT_INITIALIZED,
                                    .already_initialized = KRO_YN_PUSH_ERROR_ALREADY_INITIALIZED,
                                    .null_pointer = KRO_YN_PUSH_ERROR_INVALID_ARGUMENT,
                                    .no_memory = KRO_YN_PUSH_ERROR_OUT_OF_MEMORY,
                                }>;

}  // namespace kro::yn::push
