#include <array>
#include <charconv>
#include <string_view>

#include "http/http_error.h"
#include "http/uri/uri.h"

namespace {

// For each byte the length of its escaped form: 1 for what RFC 3986 calls unreserved.
constexpr std::array<uint8_t, 256> enlenRFC3986 = [] {
  std::array<uint8_t, 256> lengths;
  lengths.fill(3);
  for (unsigned char c = 'a'; c <= 'z'; c++) lengths[c] = 1;
  for (unsigned char c = 'A'; c <= 'Z'; c++) lengths[c] = 1;
  for (unsigned char c = '0'; c <= '9'; c++) lengths[c] = 1;
  for (const unsigned char c : {'-', '.', '_', '~'}) lengths[c] = 1;
  return lengths;
}();

// Takes one byte, escaped or not, off the front of `text`. False for a "%" without two digits.
bool TakeByte(std::string_view& text, char& byte) {
  if (text[0] != '%') {
    byte = text[0];
    text.remove_prefix(1);
    return true;
  }
  const std::string_view digits = text.substr(1, 2);
  const char* const end = digits.data() + digits.size();
  uint8_t value = 0;
  if (digits.size() < 2 || std::from_chars(digits.data(), end, value, 16).ptr != end) return false;
  byte = static_cast<char>(value);
  text.remove_prefix(3);
  return true;
}

}  // namespace

int32_t kroHttpUriEscape(char* out, size_t* required, size_t size, const char* in) {
  if (in == nullptr || (out == nullptr && required == nullptr)) return http::kBadArgument;
  const std::string_view text(in);
  size_t needed = 1;
  for (const unsigned char c : text) needed += enlenRFC3986[c];
  if (out != nullptr) {
    if (size < needed) return http::kNoMemory;
    for (const unsigned char c : text) {
      if (enlenRFC3986[c] == 1) {
        *out++ = static_cast<char>(c);
      } else {
        *out++ = '%';
        *out++ = "0123456789ABCDEF"[c >> 4];
        *out++ = "0123456789ABCDEF"[c & 15];
      }
    }
    *out = '\0';
  }
  if (required != nullptr) *required = needed;
  return 0;
}

int32_t kroHttpUriUnescape(char* out, size_t* required, size_t size, const char* in) {
  if (in == nullptr || (out == nullptr && required == nullptr)) return http::kBadArgument;
  char byte;
  size_t needed = 1;
  for (std::string_view rest(in); !rest.empty(); needed++) {
    if (!TakeByte(rest, byte)) return http::kBadUri;
  }
  if (out != nullptr) {
    if (size < needed) return http::kNoMemory;
    for (std::string_view rest(in); !rest.empty();) {
      TakeByte(rest, byte);
      *out++ = byte;
    }
    *out = '\0';
  }
  if (required != nullptr) *required = needed;
  return 0;
}
