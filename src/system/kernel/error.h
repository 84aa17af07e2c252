// The kernel layer's result codes: 0 or the call's own success value, else 0x80020000 plus the
// coprocessor's error number.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "platform/errors.h"

// 0 stays 0.
constexpr int32_t kroKernelError(int32_t error) {
  return error == 0 ? 0 : base::ErrorCode(0x80020000u + static_cast<uint32_t>(error));
}

namespace kernel {

// A platform result, which is 0 or more, or minus an error number, as a result of this layer.
template <typename T>
constexpr T ResultOf(T platform_result) {
  return platform_result < 0 ? T{kroKernelError(static_cast<int32_t>(-platform_result))}
                             : platform_result;
}

// The result of a call to the host itself.
template <typename T>
T HostResult(T linux_result) {
  return ResultOf(platform::ResultOf(linux_result));
}

}  // namespace kernel
