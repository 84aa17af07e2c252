// The JSON library's result codes.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace kro::Json {

constexpr int32_t kSyntaxError = base::ErrorCode(0x80848101);
constexpr int32_t kOutOfMemory = base::ErrorCode(0x80848102);
constexpr int32_t kNoFile = base::ErrorCode(0x80848103);
// Value::setNullAccessCallBack was called for a value that isn't a root.
constexpr int32_t kNoRoot = base::ErrorCode(0x80848104);
// The library was initialised without a file buffer, so it can't read files.
constexpr int32_t kNoFileBuffer = base::ErrorCode(0x80848105);
constexpr int32_t kNotInitialized = base::ErrorCode(0x80848110);
constexpr int32_t kAlreadyInitialized = base::ErrorCode(0x80848111);

}  // namespace kro::Json
