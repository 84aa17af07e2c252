#include "yn/ynext/util/number_text.h"

#include <algorithm>
#include <cerrno>
#include <charconv>
#include <cstdlib>
#include <cstring>
#include <type_traits>
#include <utility>

#include "base/hex.h"
#include "yn/ynext/util/text_output.h"

namespace {

template <typename T>
int32_t FromText(const char* text, T* value, int32_t radix, uint32_t* consumed) {
  char* end = const_cast<char*>(text);
  errno = 0;
  const auto wide = [&] {
    if constexpr (std::is_signed_v<T>) {
      return strtoll(text, &end, radix);
    } else {
      return strtoull(text, &end, radix);
    }
  }();
  // strtoull accepts a negative number and returns a huge one.
  const bool wrapped = std::is_unsigned_v<T> && wide != 0 && memchr(text, '-', end - text);
  if (end == text || errno != 0 || wrapped || !std::in_range<T>(wide)) {
    return KRO_YN_ARCH_ERROR_NOT_A_NUMBER;
  }
  *value = static_cast<T>(wide);
  if (consumed != nullptr) *consumed = end - text;
  return 0;
}

template <typename T>
int32_t ToText(char* text, uint32_t size, T value, uint32_t radix, uint32_t flags,
               uint32_t* length) {
  if (radix < 2 || radix > 36) return KRO_YN_ARCH_ERROR_INVALID_ARGUMENT;
  const bool negative = std::cmp_less(value, 0);
  const bool upper = flags & KRO_YN_NUMBER_UPPER_CASE;
  const uint64_t bits = value;
  char digits[64];
  char* end = std::to_chars(digits, std::end(digits), negative ? 0 - bits : bits, radix).ptr;
  if (upper) std::transform(digits, end, digits, [](char c) { return c > '9' ? c - 0x20 : c; });

  uint32_t needed;
  const int32_t result = kro::yn::WriteTerminated(
      text, size, &needed, KRO_YN_ARCH_ERROR_BUFFER_TOO_SMALL, [&](base::ByteWriter& out) {
        if (negative) out.Text("-");
        if (value > 0 && (flags & KRO_YN_NUMBER_PLUS)) out.Text("+");
        if (radix == 8 && (flags & KRO_YN_NUMBER_PREFIX)) out.Text("0");
        if (radix == 16 && (flags & KRO_YN_NUMBER_PREFIX)) out.Text(upper ? "0X" : "0x");
        out.Text(std::string_view(digits, end));
      });
  if (length != nullptr) *length = needed - 1;
  return result;
}

}  // namespace

int32_t kroYnStrToInt32(const char* text, int32_t* value, int32_t base, uint32_t* consumed) {
  return FromText(text, value, base, consumed);
}
int32_t kroYnStrToUInt32(const char* text, uint32_t* value, int32_t base, uint32_t* consumed) {
  return FromText(text, value, base, consumed);
}
int32_t kroYnStrToInt64(const char* text, int64_t* value, int32_t base, uint32_t* consumed) {
  return FromText(text, value, base, consumed);
}
int32_t kroYnStrToUInt64(const char* text, uint64_t* value, int32_t base, uint32_t* consumed) {
  return FromText(text, value, base, consumed);
}

int32_t kroYnInt32ToStr(char* text, uint32_t size, int32_t value, uint32_t base, uint32_t flags,
                        uint32_t* length) {
  return ToText<int64_t>(text, size, value, base, flags, length);
}
int32_t kroYnUInt32ToStr(char* text, uint32_t size, uint32_t value, uint32_t base, uint32_t flags,
                         uint32_t* length) {
  return ToText<uint64_t>(text, size, value, base, flags, length);
}
int32_t kroYnInt64ToStr(char* text, uint32_t size, int64_t value, uint32_t base, uint32_t flags,
                        uint32_t* length) {
  return ToText(text, size, value, base, flags, length);
}
int32_t kroYnUInt64ToStr(char* text, uint32_t size, uint64_t value, uint32_t base, uint32_t flags,
                         uint32_t* length) {
  return ToText(text, size, value, base, flags, length);
}

int32_t kroYnHexToInt(char digit) { return base::HexDigitValue(digit); }

char kroYnIntToHex(int32_t value, int32_t upper) {
  return static_cast<char>(value <= 9 ? '0' + value : (upper == 1 ? 'A' : 'a') + value - 10);
}

int32_t kroYnStrBuildHex(char* text, uint32_t size, const uint8_t* bytes, uint32_t count,
                         int32_t upper) {
  if (size <= 2 * uint64_t{count}) return KRO_YN_ARCH_ERROR_BUFFER_TOO_SMALL;
  base::ByteWriter out{std::span(text, size)};
  base::WriteHex(out, {bytes, count}, upper == 1 ? base::HexCase::kUpper : base::HexCase::kLower);
  out.Zeros(1);
  return 0;
}

int32_t kroYnStrParseHex(const char* text, uint8_t* bytes, uint32_t size) {
  return kroYnStrnParseHex(text, strlen(text), bytes, size);
}

int32_t kroYnStrnParseHex(const char* text, uint32_t length, uint8_t* bytes, uint32_t size) {
  if (length % 2 != 0) return KRO_YN_ARCH_ERROR_INVALID_ARGUMENT;
  if (size < length / 2) return KRO_YN_ARCH_ERROR_BUFFER_TOO_SMALL;
  return base::FromHex({text, length}, {bytes, length / 2}) ? 0
                                                            : KRO_YN_ARCH_ERROR_INVALID_ARGUMENT;
}
