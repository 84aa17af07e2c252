// The result codes of uploads, in addition to those of dreb_error.h.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace oru {

constexpr int32_t kNoObjectPath = base::ErrorCode(0x8099002f);
constexpr int32_t kParamFileUnreadable = base::ErrorCode(0x8099003b);
constexpr int32_t kBadParamFile = base::ErrorCode(0x80990058);
constexpr int32_t kNoFileToUpload = base::ErrorCode(0x80990059);

}  // namespace oru
