// The push client as the rest of the process sees it. It holds a channel to the online service for
// the signed-in users, and calls those who have registered for what arrives there.
//
//   kroYnPushCoreInit, kroYnPushServiceInit, kroYnPushCoreStart
//   kroYnPushCoreStop, kroYnPushServiceTerm, kroYnPushCoreTerm
//
// These six belong to one thread, in that order; the registrations are safe from any, also from a
// callback. Results: yn_push/channel/push_error.h.
#pragma once

#include <cstdint>

#include "yn_push/channel/push_error.h"
#include "yn_push/channel/records.h"

// After the settings, the network and the account manager. A failure leaves nothing behind.
int32_t kroYnPushCoreInit();
int32_t kroYnPushCoreTerm();
int32_t kroYnPushCoreStart();
int32_t kroYnPushCoreStop();

// The dispatcher, which keeps the registrations.
int32_t kroYnPushServiceInit();
int32_t kroYnPushServiceTerm();

// Runs on the push client's receiving thread, which does nothing else meanwhile, under the
// dispatcher's lock.
// `from` is null for a notification of the service itself; `data`, the JSON text of the payload,
// for one without. Nothing that they point to outlives the call.
using KroYnPushHulNotificationPacketCallback = void (*)(const KroYnPushAddress* to,
                                                        const KroYnPushAddress* from,
                                                        const KroYnPushDataType* data_type,
                                                        const char* data, uint32_t data_length,
                                                        void* argument);

// How a registered data type is compared. With both, the first holds.
enum KroYnPushMatch : uint32_t {
  KRO_YN_PUSH_MATCH_PREFIX = 1,
  KRO_YN_PUSH_MATCH_EXACT = 2,
};

// For notifications to a user; those to a title's communication id go to nobody. All callbacks that
// match are called, in the order of their registration.
int32_t kroYnPushHulRegisterNotificationPacketCallback(
    const char* data_type, uint32_t flags, KroYnPushHulNotificationPacketCallback callback,
    void* argument, int32_t* callback_id);
// Afterwards it is not running, unless it is the caller.
int32_t kroYnPushHulUnregisterNotificationPacketCallback(int32_t callback_id);
