// The callbacks that the control object calls. Their pointers are valid only during the call.
#pragma once

#include <cstdint>

#include "yn_push/channel/records.h"

// A user is online while the push server holds them as active.
enum KroYnPushUserPresence : int32_t {
  KRO_YN_PUSH_USER_PRESENCE_ONLINE = 0,
  KRO_YN_PUSH_USER_PRESENCE_OFFLINE = 1,
};

// Tells that a user has gone online or offline. Runs on the control thread.
using KroYnPushPresenceChangedCallback = void (*)(const KroYnOnlineId* user,
                                                  KroYnPushUserPresence presence, void* argument);
// Brings the result of Ctl::SetPresenceOnline. Runs on the control thread.
using KroYnPushUserRequestCallback = void (*)(const KroYnOnlineId* user, int32_t request_id,
                                              int32_t result, void* argument);

// Brings the result of a query. Runs on the session's thread. If no response came, or none that can
// be read, all pointers but `argument` are null. `return_code` is -1 if the response has none.
using KroYnPushServiceQueryResultCallback =
    void (*)(int32_t request_id, const KroYnPushAddress* to, const KroYnPushAddress* from,
             const KroYnPushAddressYnId* from_id, const KroYnCommunicationId* to_communication_id,
             KroYnPushQueryType query_type, int32_t result, KroYnPushErrorSource error_source,
             int32_t return_code, const KroYnPushDataType* data_type, const char* data,
             uint32_t data_length, void* argument);

namespace kro::yn::push {

struct QueryCallback {
  KroYnPushServiceQueryResultCallback function = nullptr;
  void* argument = nullptr;
};

}  // namespace kro::yn::push
