// Result codes: 0 or more is success, a negative number names the failure.
#pragma once

#include <cstdint>

namespace base {

// Converts a code in the form that logs show, such as 0x80b50002, to a result.
constexpr int32_t ErrorCode(uint32_t code) { return static_cast<int32_t>(code); }

}  // namespace base
