// The result codes of the media storage library. Where a comment says so, its functions also return
// the codes of files, of HTTP and of the JSON parser.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace AbstractStorage {

constexpr int32_t kFailed = base::ErrorCode(0x809e0001);
constexpr int32_t kNotSupported = base::ErrorCode(0x809e0002);
// The call was made already, or is not possible in the present state.
constexpr int32_t kConflict = base::ErrorCode(0x809e0003);
constexpr int32_t kNotFound = base::ErrorCode(0x809e0004);
constexpr int32_t kNotImplemented = base::ErrorCode(0x809e0005);
constexpr int32_t kNoMemory = base::ErrorCode(0x809e0006);
// There is no such item, or no further one in a list.
constexpr int32_t kNoSuchItem = base::ErrorCode(0x809e0101);
constexpr int32_t kRequestFailed = base::ErrorCode(0x809e0202);
constexpr int32_t kBadArgument = base::ErrorCode(0x809e0203);

// The functions of a web transaction were called in the wrong order, or the service's answer lacks
// something that is needed.
constexpr int32_t kPlainFailure = -1;

}  // namespace AbstractStorage
