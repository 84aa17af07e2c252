// Boots the main processor when a user orders or cancels a download remotely. Each notification
// leads to a boot request of its own, which is made on the push client's receiving thread.
#pragma once

#include <cstdint>

// Starts to listen for these notifications. The push client must already be running. A failure is
// logged and returned. Only one thread at a time may call this function or the next.
int32_t kroDrebRegisterPushNotificationCallback();
// Stops listening. A failure is logged and returned.
int32_t kroDrebUnregisterPushNotificationCallback();
