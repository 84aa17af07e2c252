// URLs as the HTTP library itself uses them. The parts are views into the URL's text, so nothing is
// copied. uri.h says what the parts are and how they are written.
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

// Cuts a URL into its parts, by the rules of kroHttpUriParse, but leaves the dot segments in the
// path. Returns kBadUri if there is a port that isn't a number up to 65535, or if anything but a
// path follows the port.
int32_t SplitUri(std::string_view text, UriParts& uri);

// Writes the parts that `parts` selects (KroHttpUriPart), by the rules of kroHttpUriBuild, without
// a NUL.
void WriteUri(const UriParts& uri, uint32_t parts, base::ByteWriter& out);

// Resolves the dot segments of `path` ("/a/../b" becomes "/b"), writes the result to `out`, and
// returns its end. `out` must have room for as many characters as `path` has, in other memory.
char* SweepPath(std::string_view path, char* out);

// Returns `target` without its query and fragment. A caller may have given those together with the
// path of a request.
inline std::string_view PathAlone(std::string_view target) {
  return target.substr(0, target.find_first_of("?#"));
}

// Returns the host of a URL. A text that isn't a URL is returned as it is.
std::string_view _kroHttpConvertUriToHostname(std::string_view text);

// Returns 0 for "http", 1 for "https", whatever the case, and kUnknownScheme for anything else.
int32_t _kroHttpParseScheme(std::string_view scheme);

// Returns 443 for a scheme that begins with "https", 80 for one that begins with "http" or "ttp",
// and 0 for any other.
uint16_t DefaultPort(std::string_view scheme);

}  // namespace http
