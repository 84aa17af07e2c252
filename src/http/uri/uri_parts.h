// URLs inside the HTTP library: the parts are views into the URL's text, so nothing is copied.
// uri.h says what the parts are and how they are written.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string_view>

#include "base/byte_writer.h"

namespace http {

struct UriParts {
  bool opaque = false;
  std::string_view scheme;
  std::string_view username;
  std::string_view password;
  std::string_view hostname;
  std::string_view path;
  std::string_view query;
  std::string_view fragment;
  uint16_t port = 0;
};

// 0, or kBadUri when the port is none. The path still has its dot segments.
int32_t SplitUri(std::string_view text, UriParts& uri);

// Writes the parts that the bits of KroHttpUriPart select, without a NUL.
void WriteUri(const UriParts& uri, uint32_t parts, base::ByteWriter& out);

// Writes `path` without its dot segments, no more characters than it has, and returns their end.
char* SweepPath(std::string_view path, char* out);

// `target` without its query and fragment. The path that a request was made with may have them.
inline std::string_view PathAlone(std::string_view target) {
  return target.substr(0, target.find_first_of("?#"));
}

// The host alone of a text that may be a URL; the text as it is when it is none.
std::string_view _kroHttpConvertUriToHostname(std::string_view text);

// 0 for "http", 1 for "https", in any case; else kUnknownScheme.
int32_t _kroHttpParseScheme(std::string_view scheme);

// 0 for a scheme that has none here.
uint16_t DefaultPort(std::string_view scheme);

}  // namespace http
