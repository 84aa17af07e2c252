#include "yn/auth/exchange/message.h"

#include "base/byte_writer.h"
#include "base/percent.h"
#include "http/http_error.h"
#include "yn/auth/auth_error.h"

namespace kro::yn::auth {
namespace {

// Appends the fields to `out`, with `separator` before the first, and a NUL at the end.
int32_t EndWithFields(base::ByteWriter& out, std::string_view separator,
                      std::initializer_list<Field> fields, size_t value_room) {
  for (const auto& [name, value] : fields) {
    if (!value) continue;
    out.Text(separator, name, "=");
    const size_t start = out.size();
    base::WritePercentEncoded(out, *value);
    if (out.size() - start >= value_room) return http::kNoMemory;
    separator = "&";
  }
  out.Zeros(1);
  return out.ok() ? 0 : KRO_YN_ERROR_OUT_OF_MEMORY;
}

}  // namespace

int32_t Message::Write(std::span<char> url, std::span<char> body) const {
  char host_name[128];
  if (const int32_t result = host(host_name, sizeof host_name); result < 0) return result;
  base::ByteWriter url_out(url);
  url_out.Text("https://", host_name, path);
  if (const int32_t result = EndWithFields(url_out, "?", query, value_room); result < 0) {
    return result;
  }
  base::ByteWriter body_out(body);
  return EndWithFields(body_out, "", form, value_room);
}

}  // namespace kro::yn::auth
