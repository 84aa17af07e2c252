// The socket layer's result codes: 0x80410100 plus an error number, which a failed call also stores
// for the calling thread (kroNetErrnoLoc). Every number of platform/errors.h can occur.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "platform/errors.h"

namespace net {

constexpr int32_t ResultOfError(int32_t error) { return base::ErrorCode(0x80410100) | error; }

constexpr int32_t kNoEntry = ResultOfError(platform::kNoEntry);
constexpr int32_t kAborted = ResultOfError(platform::kInterrupted);
constexpr int32_t kBadId = ResultOfError(platform::kBadDescriptor);
constexpr int32_t kBadAddress = ResultOfError(platform::kBadAddress);
constexpr int32_t kNothingToAbort = ResultOfError(platform::kNothingToAbort);
constexpr int32_t kExists = ResultOfError(platform::kExists);
constexpr int32_t kInvalid = ResultOfError(platform::kInvalid);
constexpr int32_t kTooManyPools = ResultOfError(23);
constexpr int32_t kNoSpace = ResultOfError(platform::kNoSpace);
// Nothing can be sent or received without waiting, or a socket's time-out has passed.
constexpr int32_t kWouldBlock = ResultOfError(platform::kWouldBlock);
constexpr int32_t kInProgress = ResultOfError(platform::kInProgress);
constexpr int32_t kAlready = ResultOfError(platform::kAlready);
constexpr int32_t kNotSupported = ResultOfError(platform::kNotSupported);
constexpr int32_t kFamilyNotSupported = ResultOfError(platform::kFamilyNotSupported);
constexpr int32_t kIsConnected = ResultOfError(platform::kIsConnected);
constexpr int32_t kTimedOut = ResultOfError(platform::kTimedOut);
constexpr int32_t kConnectionRefused = ResultOfError(platform::kConnectionRefused);
constexpr int32_t kNameTooLong = ResultOfError(platform::kNameTooLong);
constexpr int32_t kPoolInUse = ResultOfError(platform::kNotEmpty);

// The interface isn't there, or an event callback has no event.
constexpr int32_t kNotPresent = ResultOfError(164);
constexpr int32_t kNotStarted = ResultOfError(200);
constexpr int32_t kPoolExhausted = ResultOfError(201);
constexpr int32_t kNoMemory = ResultOfError(platform::kNoMemory);
constexpr int32_t kNoMemoryForPool = ResultOfError(206);

constexpr int32_t kResolverBusy = ResultOfError(221);
constexpr int32_t kResolverNoRoom = ResultOfError(222);
constexpr int32_t kResolverBadAnswer = ResultOfError(223);
constexpr int32_t kResolverNoServer = ResultOfError(225);
constexpr int32_t kResolverTimedOut = ResultOfError(226);
constexpr int32_t kResolverFormatError = ResultOfError(228);
constexpr int32_t kResolverServerFailure = ResultOfError(229);
constexpr int32_t kResolverNoSuchName = ResultOfError(230);
constexpr int32_t kResolverNotImplemented = ResultOfError(231);
constexpr int32_t kResolverRefused = ResultOfError(232);
constexpr int32_t kResolverNoRecord = ResultOfError(233);

}  // namespace net
