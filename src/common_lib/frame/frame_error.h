// The result code that all libraries with a table of contexts share.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace frame {

constexpr int32_t kNoFreeContext = base::ErrorCode(0x8095f008);

}  // namespace frame
