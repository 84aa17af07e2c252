// The result codes of metadata records, of the reader/writer and of the media type table.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace kroMetadataReaderWriter {

constexpr int32_t kNoMemory = base::ErrorCode(0x809d4001);
// An argument is invalid, or something was not found.
constexpr int32_t kInvalid = base::ErrorCode(0x809d4002);
constexpr int32_t kAlreadyRegistered = base::ErrorCode(0x809d4003);
// The parser is in use, and the caller doesn't want to wait.
constexpr int32_t kBusy = base::ErrorCode(0x809d4004);
// No parser knows the file's extension.
constexpr int32_t kNoMediaType = base::ErrorCode(0x809d4005);
constexpr int32_t kNoFieldAtIndex = base::ErrorCode(0x809d4006);
// The reader/writer is not started, the parser has no functions, or the record has never had a
// field.
constexpr int32_t kNotSetUp = base::ErrorCode(0x809d4011);

}  // namespace kroMetadataReaderWriter

namespace kroMediaType {

constexpr int32_t kUnsupported = base::ErrorCode(0x87654301);

}  // namespace kroMediaType
