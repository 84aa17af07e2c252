// The result code of a full table of contexts (context_table.h).
#pragma once

#include <cstdint>

#include "base/result.h"

namespace frame {

constexpr int32_t kNoFreeContext = base::ErrorCode(0x8095f008);

}  // namespace frame
