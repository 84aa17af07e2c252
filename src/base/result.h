// Result codes: 0 or more is success, a negative number names the failure.
#pragma once

#include <cstdint>

namespace base {

// Returns the result code that logs show as this hexadecimal number: ErrorCode(0x80b50002).
constexpr int32_t ErrorCode(uint32_t code) { return static_cast<int32_t>(code); }

}  // namespace base
