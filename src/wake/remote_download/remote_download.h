// Boots the main processor when a user orders a download from another device, or cancels one. Each
// notification is a request of its own, made on the push client's
// receiving thread.
#pragma once

#include <cstdint>

// After the push client's start; for one thread. A failure is printed and returned.
int32_t kroDrebRegisterPushNotificationCallback();
int32_t kroDrebUnregisterPushNotificationCallback();
