// The callbacks that the control object is given. What they point to is theirs only for the call.
#pragma once

#include <cstdint>

#include "yn_push/channel/records.h"

// Online while the push server holds the user as active.
enum KroYnPushUserPresence : int32_t {
  KRO_YN_PUSH_USER_PRESENCE_ONLINE = 0,
  KRO_YN_PUSH_USER_PRESENCE_OFFLINE = 1,
};

// These two run on the control thread.
using KroYnPushPresenceChangedCallback = void (*)(const KroYnOnlineId* user,
                                                  KroYnPushUserPresence presence, void* argument);
using KroYnPushUserRequestCallback = void (*)(const KroYnOnlineId* user, int32_t request_id,
                                              int32_t result, void* argument);

// On the session's thread. Without a response that can be read, all pointers but `argument` are
// null. `return_code` is -1 if there is none.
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
