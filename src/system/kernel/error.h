// The result codes of all functions in system/kernel/.
//
// A function that succeeds returns 0, or a value of its own: kroKernelRead returns how many bytes
// it has read. A function that fails returns 0x80020000 plus the coprocessor's error number. For
// example, 0x80020016 is error 0x16, which is platform::kInvalid in platform/errors.h.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "platform/errors.h"

// Returns the result code for an error number, or 0 for 0.
constexpr int32_t kroKernelError(int32_t error) {
  return error == 0 ? 0 : base::ErrorCode(0x80020000u + static_cast<uint32_t>(error));
}

namespace kernel {

// Turns the result of a function in platform/ into one of this layer. Those functions return minus
// the error number when they fail.
template <typename T>
constexpr T ResultOf(T platform_result) {
  return platform_result < 0 ? T{kroKernelError(static_cast<int32_t>(-platform_result))}
                             : platform_result;
}

// Turns the result of a Linux function, such as read(), into one of this layer. Must be called
// directly after that function, because the error number comes from `errno`.
template <typename T>
T HostResult(T linux_result) {
  return ResultOf(platform::ResultOf(linux_result));
}

}  // namespace kernel
