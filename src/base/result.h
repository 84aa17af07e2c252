// Result codes: 0 or more is success, a negative number names the failure.
#pragma once

#include <cstdint>

namespace base {

// Makes a result of an error as logs show it, in hexadecimal: ErrorCode(0x80b50002).
constexpr int32_t ErrorCode(uint32_t code) { return static_cast<int32_t>(code); }

}  // namespace base
