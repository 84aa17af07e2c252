// The callbacks that the control object calls. Their pointers are valid only during the call.
#pragma once

#include <cstdint>

#include "yn_push/channel/records.h"

// A user is online while their status at the push server is "active".
enum KroYnPushUserPresence : int32_t {
  KRO_YN_PUSH_USER_PRESENCE_ONLINE = 0,
  KRO_YN_PUSH_USER_PRESENCE_OFFLINE = 1,
};

// Called on the control thread when a user has gone online or offline.
using KroYnPushPresenceChangedCallback = void (*)(const KroYnOnlineId* user,
                                                  KroYnPushUserPresence presence, void* argument);
// Called on the control thread with the result of Ctl::SetPresenceOnline.
using KroYnPushUserRequestCallback = void (*)(const KroYnOnlineId* user, int32_t request_id,
                                              int32_t result, void* argument);

// Called on the session's thread with the result of a query. If no readable response has arrived,
// all pointers except `argument` are null. `return_code` is -1 if the response has none.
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
