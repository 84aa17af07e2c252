// A media type can be written as a code, as a MIME type or as a file extension. These functions
// convert one into the other. The upper 16 bits of a code are the category (image, video), and the
// lower ones are the format.
//
// Only JPEG and MP4 are known. For any other type the functions return kUnsupported and leave `out`
// as it is.
#pragma once

#include <cstdint>
#include <string_view>

#include "metadata_reader_writer/metadata_error.h"

namespace kroMediaType {

constexpr uint32_t kJpeg = 0x20001;
constexpr uint32_t kMp4 = 0x4000B;

constexpr bool isImage(uint32_t code) { return code >> 16 == 2; }
constexpr bool isVideo(uint32_t code) { return code >> 16 == 4; }

// Stores the MIME type of a code in `out`.
int32_t getString(uint32_t code, std::string_view& out);
// Stores the file extension of a code in `out`, without a dot.
int32_t getExtension(uint32_t code, std::string_view& out);
// Stores the code of a MIME type in `out`. Upper and lower case must match.
int32_t getInt(std::string_view mime_type, uint32_t& out);

}  // namespace kroMediaType
