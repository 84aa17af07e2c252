// Media types as codes, as MIME types and as file extensions. The upper 16 bits of a code name its
// category, the lower ones the format.
//
// Each lookup gives 0, or kUnsupported and leaves `out` as it is. Texts are compared exactly.
#pragma once

#include <cstdint>
#include <string_view>

#include "metadata_reader_writer/metadata_error.h"

namespace kroMediaType {

constexpr uint32_t kJpeg = 0x20001;
constexpr uint32_t kMp4 = 0x4000B;

constexpr bool IsImage(uint32_t code) { return code >> 16 == 2; }
constexpr bool IsVideo(uint32_t code) { return code >> 16 == 4; }

int32_t getString(uint32_t code, std::string_view& out);
int32_t getExtension(uint32_t code, std::string_view& out);
int32_t getInt(std::string_view mime_type, uint32_t& out);

}  // namespace kroMediaType
