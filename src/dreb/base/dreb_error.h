// The result codes of the transfer engine and its activities. If a call of the kernel layer, of the
// framework's file functions or of the HTTP library fails, the engine returns that library's code
// instead.
//
// Codes that begin with kParam come from a task's stored parameters (param/).
#pragma once

#include <cstdint>

#include "base/result.h"

namespace oru {

constexpr int32_t kAlreadyInitialized = base::ErrorCode(0x80990001);
constexpr int32_t kNotInitialized = base::ErrorCode(0x80990002);
constexpr int32_t kNoHeap = base::ErrorCode(0x80990003);
constexpr int32_t kBadArgument = base::ErrorCode(0x80990004);
constexpr int32_t kNotSupported = base::ErrorCode(0x80990006);
constexpr int32_t kRefused = base::ErrorCode(0x80990007);
// Most calls that return this also log where they have failed.
constexpr int32_t kFailed = base::ErrorCode(0x80990008);
constexpr int32_t kCanceled = base::ErrorCode(0x8099000b);
constexpr int32_t kNoMemory = base::ErrorCode(0x80990011);
constexpr int32_t kTaskNotFound = base::ErrorCode(0x80990019);

constexpr int32_t kParamNotFound = base::ErrorCode(0x80990020);
constexpr int32_t kParamTooLong = base::ErrorCode(0x80990021);
constexpr int32_t kParamNotOpen = base::ErrorCode(0x80990022);
constexpr int32_t kParamIoFailed = base::ErrorCode(0x80990023);
constexpr int32_t kParamSizeDiffers = base::ErrorCode(0x80990024);

constexpr int32_t kBadHttpStatus = base::ErrorCode(0x80990027);
constexpr int32_t kLengthUnknown = base::ErrorCode(0x80990028);
constexpr int32_t kNoHeaderValue = base::ErrorCode(0x8099002f);
constexpr int32_t kNoFreeSpace = base::ErrorCode(0x80990039);
constexpr int32_t kSourceEndedEarly = base::ErrorCode(0x8099003a);
constexpr int32_t kNoNetwork = base::ErrorCode(0x80990045);
constexpr int32_t kBadData = base::ErrorCode(0x80990050);
constexpr int32_t kSeekFailed = base::ErrorCode(0x80990051);
constexpr int32_t kWriteFailed = base::ErrorCode(0x80990054);
// The server has replaced the source with another version, so the part that was read can't be
// completed.
constexpr int32_t kSourceChanged = base::ErrorCode(0x8099006d);

// An activity returns this if there is nothing more that it can do on this processor. Its task
// stops without an error.
constexpr int32_t kStopQuietly = base::ErrorCode(0x80990081);
// An activity returns this if a new activity has to continue the task. That doesn't use up a retry.
constexpr int32_t kRunAnew = base::ErrorCode(0x80990082);

}  // namespace oru
