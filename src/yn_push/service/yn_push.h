// The public functions of the push client. It keeps a connection to the online service for the
// signed-in users, and calls the callbacks that are registered for the notifications that arrive.
//
// One thread starts and ends it, with these calls in this order:
//
//   kroYnPushCoreInit, kroYnPushServiceInit, kroYnPushCoreStart
//   kroYnPushCoreStop, kroYnPushServiceTerm, kroYnPushCoreTerm
//
// Callbacks may be registered and unregistered from any thread, even by a callback. The results are
// those of yn_push/channel/push_error.h.
#pragma once

#include <cstdint>

#include "yn_push/channel/push_error.h"
#include "yn_push/channel/records.h"

// Makes everything but the dispatcher: the heap, the network contexts, the timers and the control
// object. It needs the settings, the network and the account manager. After a failure nothing is
// left.
int32_t kroYnPushCoreInit();
int32_t kroYnPushCoreTerm();
// Starts the control thread, which connects when there is an address and a signed-in user.
int32_t kroYnPushCoreStart();
// Ends the connection and the control thread, and waits for them.
int32_t kroYnPushCoreStop();

// Makes the dispatcher, which keeps the registered callbacks.
int32_t kroYnPushServiceInit();
int32_t kroYnPushServiceTerm();

// Called with a notification. `from` is null if the online service itself has sent it. `data` is
// the JSON text of its payload, or null if there is none. The pointers are valid only during the
// call.
//
// It runs on the push client's receiving thread, with the dispatcher's lock held. No other packet
// is received until it returns.
using KroYnPushHulNotificationPacketCallback = void (*)(const KroYnPushAddress* to,
                                                        const KroYnPushAddress* from,
                                                        const KroYnPushDataType* data_type,
                                                        const char* data, uint32_t data_length,
                                                        void* argument);

// How the data type of a notification is compared with the registered one. If both flags are set,
// PREFIX applies.
enum KroYnPushMatch : uint32_t {
  KRO_YN_PUSH_MATCH_PREFIX = 1,
  KRO_YN_PUSH_MATCH_EXACT = 2,
};

// Registers a callback for notifications of a data type. Every callback whose type matches is
// called, in the order of registration. Notifications to a title (with a communication id) are
// dropped.
int32_t kroYnPushHulRegisterNotificationPacketCallback(
    const char* data_type, uint32_t flags, KroYnPushHulNotificationPacketCallback callback,
    void* argument, int32_t* callback_id);
// Removes a callback. If it is running on another thread, the call waits until it has returned.
int32_t kroYnPushHulUnregisterNotificationPacketCallback(int32_t callback_id);
