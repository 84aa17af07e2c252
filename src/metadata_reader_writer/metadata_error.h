// The result codes of metadata records, of the reader/writer and of the media type table.
#pragma once

#include <cstdint>

#include "base/result.h"

namespace kroMetadataReaderWriter {

constexpr int32_t kNoMemory = base::ErrorCode(0x809d4001);
constexpr int32_t kInvalid = base::ErrorCode(0x809d4002);  // or not found
constexpr int32_t kAlreadyRegistered = base::ErrorCode(0x809d4003);
constexpr int32_t kBusy = base::ErrorCode(0x809d4004);
constexpr int32_t kNoMediaType = base::ErrorCode(0x809d4005);
constexpr int32_t kNoFieldAtIndex = base::ErrorCode(0x809d4006);
constexpr int32_t kNotSetUp = base::ErrorCode(0x809d4011);

}  // namespace kroMetadataReaderWriter

namespace kroMediaType {

constexpr int32_t kUnsupported = base::ErrorCode(0x87654301);

}  // namespace kroMediaType
