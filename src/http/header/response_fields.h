// What the library itself needs from a response's header.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "http/header/request_header.h"

namespace http {

struct ResponseFields {
  int32_t major_version = 0;
  int32_t minor_version = 0;
  int32_t status = 0;
  std::optional<uint64_t> content_length;  // none when the body is chunked
  bool chunked = false;
  bool gzip = false;
  bool close = false;         // the connection ends with this response
  std::string_view location;  // in the header; empty when there is none

  // Another header follows, with the response itself.
  bool interim() const { return status >= 100 && status < 200; }
};

// Reads the header that answers `request`. kBadStatusLine, or kBadResponse when the content length
// is no number or the body has an unknown transfer coding.
int32_t ReadResponseFields(std::string_view header, const RequestHead& request,
                           ResponseFields& fields);

}  // namespace http
