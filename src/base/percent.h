// Percent-encoding (RFC 3986), for what goes into an address or a form.
#pragma once

#include <string_view>

#include "base/byte_writer.h"

namespace base {

// Letters, digits and "-._~".
constexpr bool IsUnreserved(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
         c == '.' || c == '_' || c == '~';
}

// Every byte that is not to be kept becomes "%" and two upper-case digits.
void WritePercentEncoded(ByteWriter& out, std::string_view text, bool (*keep)(char) = IsUnreserved);

// False at a "%" without two digits. "+" stays.
bool WritePercentDecoded(ByteWriter& out, std::string_view text);

}  // namespace base
