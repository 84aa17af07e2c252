// The updater's result codes. Its functions also return the codes of the settings, the clock, the
// HTTP library, the XML parser and the transfer engine, unchanged.
//
//   0x801822..   checks. Codes up to 0x80182210 mean that the update list is wrong; kBadRegion to
//                kBadPreinstVog say which element lacks an attribute or has a malformed one
//   0x801825..   the service's functions, the scheduler, the update tasks
//   0x801826..   the core
//   0x804128..   the check of a title's version file
#pragma once

#include <cstdint>

#include "base/result.h"

namespace kro::Updater {

constexpr int32_t kBadUpdateType = base::ErrorCode(0x80182200);
// The list, or an address in it, is too long, or too many packages lack their size.
constexpr int32_t kTooLong = base::ErrorCode(0x80182201);
constexpr int32_t kBadRegion = base::ErrorCode(0x80182202);
constexpr int32_t kBadSystemRequirement = base::ErrorCode(0x80182203);
constexpr int32_t kBadSystemExRequirement = base::ErrorCode(0x80182204);
constexpr int32_t kBadProductRequirement = base::ErrorCode(0x80182205);
constexpr int32_t kBadSystemVog = base::ErrorCode(0x80182207);
constexpr int32_t kBadSystemExVog = base::ErrorCode(0x80182208);
constexpr int32_t kBadPreinstVog = base::ErrorCode(0x8018220a);
constexpr int32_t kBadRoot = base::ErrorCode(0x8018220c);
constexpr int32_t kRegionNotListed = base::ErrorCode(0x8018220d);
// A package has an element before its image that doesn't belong there.
constexpr int32_t kUnexpectedChild = base::ErrorCode(0x8018220f);
// A package ends before its image.
constexpr int32_t kMissingChild = base::ErrorCode(0x80182210);

// A caller asked for the result of a check before one had succeeded.
constexpr int32_t kNoResultYet = base::ErrorCode(0x80182211);
// The update list has no package of that kind.
constexpr int32_t kNotInList = base::ErrorCode(0x80182213);
constexpr int32_t kBadCheckArgument = base::ErrorCode(0x80182242);
// Neither the settings nor device.conf name the server of the update list.
constexpr int32_t kNoListAddress = base::ErrorCode(0x80182243);
constexpr int32_t kNotCached = base::ErrorCode(0x80182247);
constexpr int32_t kCacheExpired = base::ErrorCode(0x80182248);
constexpr int32_t kTooManyRequests = base::ErrorCode(0x80182249);
// A check was cancelled while it was running.
constexpr int32_t kCheckCanceled = base::ErrorCode(0x8018224a);
constexpr int32_t kBadHttpStatus = base::ErrorCode(0x80182260);
// A package's server does not report the size, because it sends the package in chunks.
constexpr int32_t kSizeIsChunked = base::ErrorCode(0x80182262);
// A package's server does not report the size.
constexpr int32_t kSizeNotGiven = base::ErrorCode(0x80182263);
// The server has answered with the status 503.
constexpr int32_t kServerUnavailable = base::ErrorCode(0x80182264);

constexpr int32_t kFailed = base::ErrorCode(0x80182500);
constexpr int32_t kAlreadyInitialized = base::ErrorCode(0x80182501);
constexpr int32_t kNotInitialized = base::ErrorCode(0x80182502);
constexpr int32_t kCannotCreate = base::ErrorCode(0x80182503);
constexpr int32_t kBadParameter = base::ErrorCode(0x80182504);
constexpr int32_t kBadState = base::ErrorCode(0x80182505);
constexpr int32_t kNoSuchTask = base::ErrorCode(0x80182506);
// The update task is cancelled.
constexpr int32_t kCanceled = base::ErrorCode(0x80182507);
constexpr int32_t kRefused = base::ErrorCode(0x80182509);

constexpr int32_t kNoSuchFile = base::ErrorCode(0x80182600);
constexpr int32_t kBadArgument = base::ErrorCode(0x80182602);
constexpr int32_t kNoMemory = base::ErrorCode(0x80182603);
constexpr int32_t kNoUsbStorage = base::ErrorCode(0x80182613);
// A check was asked for with a handle that had been cancelled before.
constexpr int32_t kHandleCanceled = base::ErrorCode(0x80182614);
constexpr int32_t kNotSupported = base::ErrorCode(0x80182615);

}  // namespace kro::Updater

constexpr int32_t KRO_GAME_UPDATE_ERROR_NOT_INITIALIZED = base::ErrorCode(0x80412801);
constexpr int32_t KRO_GAME_UPDATE_ERROR_ARGUMENT = base::ErrorCode(0x80412803);
// The server's answer has an unexpected status, is too long, or breaks off.
constexpr int32_t KRO_GAME_UPDATE_ERROR_RESPONSE = base::ErrorCode(0x80412808);
// The version file has an element in the wrong place.
constexpr int32_t KRO_GAME_UPDATE_ERROR_MISPLACED = base::ErrorCode(0x80412809);
// The version file is incomplete, or has a value that can't be read.
constexpr int32_t KRO_GAME_UPDATE_ERROR_MALFORMED = base::ErrorCode(0x8041280a);
// The check is running already.
constexpr int32_t KRO_GAME_UPDATE_ERROR_BUSY = base::ErrorCode(0x8041280b);
constexpr int32_t KRO_GAME_UPDATE_ERROR_ABORTED = base::ErrorCode(0x8041280c);
constexpr int32_t KRO_GAME_UPDATE_ERROR_NO_MEMORY = base::ErrorCode(0x80412881);
// There is no package with that index, or the check has not run.
constexpr int32_t KRO_GAME_UPDATE_ERROR_NO_PACKAGE = base::ErrorCode(0x80412882);
