#include "http/header/response_fields.h"

#include <charconv>

#include "base/text.h"
#include "http/header/response_header.h"
#include "http/http_error.h"

namespace http {
namespace {

std::optional<std::string_view> FindField(std::string_view header, std::string_view name) {
  return TakeField(header, name);
}

// Returns whether the body comes in chunks, according to all "Transfer-Encoding" lines. Returns
// nothing if the body has a coding that the library can't decode.
std::optional<bool> IsChunked(std::string_view header) {
  bool chunked = false;
  while (auto codings = TakeField(header, "Transfer-Encoding")) {
    while (!codings->empty()) {
      const std::string_view coding = base::TrimWhiteSpace(base::TakeUntil(&*codings, ','));
      if (base::StartsWithIgnoringCase(coding, "chunked")) {
        chunked = true;
      } else if (!coding.empty() && !base::EqualIgnoringCase(coding, "identity")) {
        return std::nullopt;
      }
    }
  }
  return chunked;
}

// Reads a number that only white space may follow. Returns nothing for any other text.
std::optional<uint64_t> _kroHttpAtoi64(std::string_view text) {
  uint64_t number = 0;
  const char* const end = text.data() + text.size();
  const auto read = std::from_chars(text.data(), end, number);
  const bool whole = base::SkipWhiteSpace({read.ptr, end}).empty();
  if (read.ec != std::errc() || !whole || number > INT64_MAX) return std::nullopt;
  return number;
}

bool EndsConnection(std::string_view header, const RequestHead& request, bool http_1_1) {
  const auto choice = FindField(header, IsForProxy(request) ? "Proxy-Connection" : "Connection");
  if (choice) return base::EqualIgnoringCase(*choice, "close");
  return (request.proxy && !request.tls) || !http_1_1;
}

}  // namespace

int32_t ReadResponseFields(std::string_view header, const RequestHead& request,
                           ResponseFields& fields) {
  fields = {};
  const char* reason;
  uint32_t reason_length;
  const int32_t result = kroHttpParseStatusLine(header.data(), static_cast<uint32_t>(header.size()),
                                                &fields.major_version, &fields.minor_version,
                                                &fields.status, &reason, &reason_length);
  if (result < 0) return result;

  fields.location = FindField(header, "Location").value_or("");
  fields.gzip =
      base::StartsWithIgnoringCase(FindField(header, "Content-Encoding").value_or(""), "gzip");
  const std::optional<bool> chunked = IsChunked(header);
  if (!chunked) return kBadResponse;
  fields.chunked = *chunked;
  const bool http_1_1 = fields.major_version == 1 && fields.minor_version == 1;
  fields.close = EndsConnection(header, request, http_1_1);
  const auto length = FindField(header, "Content-Length");
  if (length && !fields.chunked) {
    fields.content_length = _kroHttpAtoi64(*length);
    if (!fields.content_length) return kBadResponse;
  }
  return 0;
}

}  // namespace http
