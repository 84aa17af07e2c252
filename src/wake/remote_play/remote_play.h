// Boots the main processor when a user asks for remote play: once, for the first user who does.
// After an accepted boot request later notifications are ignored until the next start.
//
// The request is made on a thread of its own. Failures go to standard error.
#pragma once

#include <cstdint>

constexpr int32_t YN_PUSH_RCV_ERROR_NOT_STARTED = -2;
constexpr int32_t YN_PUSH_RCV_ERROR_ALREADY_STARTED = -3;
constexpr int32_t YN_PUSH_RCV_ERROR_NO_THREAD = -6;

// After the push client's start. Without that it succeeds all the same, and hears nothing.
int32_t ynPushRcvInit();
int32_t ynPushRcvTerm();
