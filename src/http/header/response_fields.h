// The fields of a response's header that the library itself needs.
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
  std::optional<uint64_t> content_length;  // none if the body is chunked
  bool chunked = false;
  bool gzip = false;
  bool close = false;         // the server closes the connection after this response
  std::string_view location;  // a view into the header; empty if it has none

  // Returns whether this is only an interim response such as "100 Continue". The response itself
  // follows.
  bool interim() const { return status >= 100 && status < 200; }
};

// Reads the fields of the header that answers `request`. Returns kBadStatusLine if the header has
// no status line, and kBadResponse if the content length isn't a number or the body has a transfer
// coding that the library doesn't know.
int32_t ReadResponseFields(std::string_view header, const RequestHead& request,
                           ResponseFields& fields);

}  // namespace http
