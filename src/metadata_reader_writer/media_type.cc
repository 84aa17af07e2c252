#include "metadata_reader_writer/media_type.h"

#include <algorithm>

#include "metadata_reader_writer/log.h"

namespace kroMediaType {
namespace {

struct Row {
  uint32_t code;
  std::string_view mime_type;
  std::string_view extension;
};

constexpr Row kRows[] = {{kJpeg, "image/jpeg", "jpeg"}, {kMp4, "video/mp4", "mp4"}};

int32_t GetText(uint32_t code, std::string_view Row::*column, std::string_view& out) {
  const Row* const row = std::ranges::find(kRows, code, &Row::code);
  if (row == std::end(kRows)) {
    return MDRW_FAIL(kUnsupported, "mimeType(0x%08x) is unsupported.\n", code);
  }
  out = row->*column;
  return 0;
}

}  // namespace

int32_t getString(uint32_t code, std::string_view& out) {
  return GetText(code, &Row::mime_type, out);
}

int32_t getExtension(uint32_t code, std::string_view& out) {
  return GetText(code, &Row::extension, out);
}

int32_t getInt(std::string_view mime_type, uint32_t& out) {
  const Row* const row = std::ranges::find(kRows, mime_type, &Row::mime_type);
  if (row == std::end(kRows)) {
    return MDRW_FAIL(kUnsupported, "mimeType(%.*s) is unsupported.\n",
                     static_cast<int>(mime_type.size()), mime_type.data());
  }
  out = row->code;
  return 0;
}

}  // namespace kroMediaType
