// Percent-encoding (RFC 3986), for texts that become a part of a URL or of a form.
#pragma once

#include <string_view>

#include "base/byte_writer.h"

namespace base {

// Returns whether `c` is one of the characters that never need encoding: letters, digits, "-._~".
constexpr bool IsUnreserved(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
         c == '.' || c == '_' || c == '~';
}

// Writes `text`. Every byte for which `keep` returns false becomes "%" and two upper-case digits.
void WritePercentEncoded(ByteWriter& out, std::string_view text, bool (*keep)(char) = IsUnreserved);

// Decodes `text` up to the first "%" that isn't followed by two hexadecimal digits. Returns false
// if there is one. A "+" stays a "+".
bool WritePercentDecoded(ByteWriter& out, std::string_view text);

}  // namespace base
