#include "base/percent.h"
#include "http/http_error.h"
#include "http/uri/uri.h"

namespace {

// Writes what `convert(ByteWriter&, text)` makes of `in`, or returns kBadUri if `convert` returns
// false.
int32_t Convert(char* out, size_t* required, size_t size, const char* in, auto convert) {
  if (in == nullptr || (out == nullptr && required == nullptr)) return http::kBadArgument;
  base::ByteWriter measure;
  if (!convert(measure, in)) return http::kBadUri;
  if (out != nullptr) {
    if (size <= measure.size()) return http::kNoMemory;
    base::ByteWriter writer(std::span(out, size));
    convert(writer, in);
    writer.Zeros(1);
  }
  if (required != nullptr) *required = measure.size() + 1;
  return 0;
}

}  // namespace

int32_t kroHttpUriEscape(char* out, size_t* required, size_t size, const char* in) {
  return Convert(out, required, size, in, [](base::ByteWriter& writer, std::string_view text) {
    base::WritePercentEncoded(writer, text);
    return true;
  });
}

int32_t kroHttpUriUnescape(char* out, size_t* required, size_t size, const char* in) {
  return Convert(out, required, size, in, base::WritePercentDecoded);
}
