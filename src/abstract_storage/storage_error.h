// The result codes of the media storages. Those of files, of HTTP and of the JSON parser pass
// through where an operation says so.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace AbstractStorage {

constexpr int32_t kFailed = base::ErrorCode(0x809e0001);  // also after the last storage name
constexpr int32_t kNotSupported = base::ErrorCode(0x809e0002);
constexpr int32_t kConflict = base::ErrorCode(0x809e0003);  // done already, or not in this state
constexpr int32_t kNotFound = base::ErrorCode(0x809e0004);
constexpr int32_t kNotImplemented = base::ErrorCode(0x809e0005);
constexpr int32_t kNoMemory = base::ErrorCode(0x809e0006);
constexpr int32_t kNoSuchItem = base::ErrorCode(0x809e0101);  // also after a web folder's last
constexpr int32_t kRequestFailed = base::ErrorCode(0x809e0202);
constexpr int32_t kBadArgument = base::ErrorCode(0x809e0203);

// Of a web transaction that is used out of turn, and of an exchange that lacks a part.
constexpr int32_t kPlainFailure = -1;

}  // namespace AbstractStorage
