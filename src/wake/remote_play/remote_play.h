// Boots the main processor when a user asks for remote play. Only the first user is served: once a
// boot request has been accepted, further notifications are ignored until the process starts again.
//
// The boot request is made on a thread of its own. Failures are logged on standard error.
#pragma once

#include <cstdint>

constexpr int32_t YN_PUSH_RCV_ERROR_NOT_STARTED = -2;
constexpr int32_t YN_PUSH_RCV_ERROR_ALREADY_STARTED = -3;
constexpr int32_t YN_PUSH_RCV_ERROR_NO_THREAD = -6;

// Starts the module. The push client must already be running. Otherwise the call still succeeds,
// but no notification will arrive.
int32_t ynPushRcvInit();
int32_t ynPushRcvTerm();
