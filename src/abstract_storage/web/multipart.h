// Helpers for the multipart body of an upload, which consists of a start, the file and an end.
#pragma once

#include <cstdint>
#include <limits>
#include <optional>
#include <string_view>

#include "abstract_storage/web/web_client.h"

namespace AbstractStorage {

// Returns a file's name in quotation marks for the header of its part. A quotation mark or line
// break in the name is percent-encoded, as browsers do it.
inline String QuotedFileName(std::string_view name) {
  return Join("\"", PercentEncoded(name, [](char c) { return c != '"' && c != '\r' && c != '\n'; }),
              "\"");
}

// Returns the length of the whole body, or nothing if it is 2 GiB or more.
inline std::optional<uint32_t> MultipartLength(std::string_view start, uint64_t file_size,
                                               std::string_view end) {
  constexpr uint64_t kMost = std::numeric_limits<int32_t>::max();
  const uint64_t length = start.size() + file_size + end.size();
  if (file_size > kMost || length > kMost) return std::nullopt;
  return static_cast<uint32_t>(length);
}

}  // namespace AbstractStorage
