// The result codes of package downloads, in addition to those of dreb_error.h and fennox_error.h.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace oru {

constexpr int32_t kContentIdDiffers = base::ErrorCode(0x80990038);
constexpr int32_t kPatchFileMissing = base::ErrorCode(0x8099005f);
constexpr int32_t kAlreadyInstalled = base::ErrorCode(0x80990080);

}  // namespace oru
