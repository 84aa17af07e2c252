// The result codes of files and folders. A call that the system itself refuses gives a plain -1.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace qam {

constexpr int32_t kFileErrorBadArgument = base::ErrorCode(0x80af5002);
constexpr int32_t kFileErrorNoImpl = base::ErrorCode(0x80af5003);  // there was no memory for it
constexpr int32_t kFileErrorNotSupported = base::ErrorCode(0x80af5004);
constexpr int32_t kFileErrorNoFlags = base::ErrorCode(0x80af5005);
constexpr int32_t kFileErrorOpened = base::ErrorCode(0x80af5028);
constexpr int32_t kFileErrorNotOpened = base::ErrorCode(0x80af5029);
constexpr int32_t kFileErrorBusy = base::ErrorCode(0x80af5041);  // an asynchronous request runs
constexpr int32_t kFileErrorNotBusy = base::ErrorCode(0x80af5042);

constexpr int32_t kDirErrorNotOpened = base::ErrorCode(0x80af5901);  // or a null pointer was given
constexpr int32_t kDirErrorNoEntry = base::ErrorCode(0x80af5902);    // at the end of a folder

// The result of a platform call, without the error number.
constexpr int32_t PlainResult(int32_t platform_result) {
  return platform_result < 0 ? -1 : platform_result;
}

}  // namespace qam
