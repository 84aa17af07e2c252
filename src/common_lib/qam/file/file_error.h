// The result codes of files and folders. If the operating system refuses a call, the result is -1
// and doesn't say why.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace qam {

constexpr int32_t kFileErrorBadArgument = base::ErrorCode(0x80af5002);
// There was no memory for the file object when it was made.
constexpr int32_t kFileErrorNoImpl = base::ErrorCode(0x80af5003);
constexpr int32_t kFileErrorNotSupported = base::ErrorCode(0x80af5004);
constexpr int32_t kFileErrorNoFlags = base::ErrorCode(0x80af5005);
constexpr int32_t kFileErrorOpened = base::ErrorCode(0x80af5028);
constexpr int32_t kFileErrorNotOpened = base::ErrorCode(0x80af5029);
// An asynchronous operation has begun, and nobody has called WaitAsync for it yet.
constexpr int32_t kFileErrorBusy = base::ErrorCode(0x80af5041);
// There is no asynchronous operation to wait for.
constexpr int32_t kFileErrorNotBusy = base::ErrorCode(0x80af5042);

// The folder isn't open or can't be opened, or a pointer is null.
constexpr int32_t kDirErrorNotOpened = base::ErrorCode(0x80af5901);
// The folder has no more entries.
constexpr int32_t kDirErrorNoEntry = base::ErrorCode(0x80af5902);

// Turns the result of a function in platform/ into one of this library: -1 for every failure.
constexpr int32_t PlainResult(int32_t platform_result) {
  return platform_result < 0 ? -1 : platform_result;
}

}  // namespace qam
