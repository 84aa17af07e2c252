#include "common_lib/xml/core/utf8.h"

#include <limits>

#include "base/utf8.h"

namespace {

// Which bits of the first byte of a character belong to its code point. The index is the number of
// bytes that the character has, minus 1.
constexpr uint8_t kLeadPayload[] = {0xFF, 0x1F, 0x0F, 0x07, 0x03, 0x01};
// Which bits of the other bytes belong to the code point.
constexpr uint8_t kPayload = 0x3F;

constexpr uint8_t ClassOf(char byte) { return zHroUTF8Table[static_cast<uint8_t>(byte)]; }

// Returns how many bytes the first character of `text` has. Returns 0 if it has only one, or if it
// isn't valid UTF-8.
size_t SequenceLength(std::string_view text) {
  const uint8_t lead = ClassOf(text[0]);
  if (lead < zhro::kLead2 || lead > zhro::kLead4) return 0;
  const size_t length = lead - zhro::kLead2 + 2;
  if (length > text.size()) return 0;
  for (char byte : text.substr(1, length - 1)) {
    if (ClassOf(byte) != zhro::kContinuation) return 0;
  }
  return length;
}

bool StartsName(char byte) {
  const uint8_t value = ClassOf(byte);
  return value == zhro::kLetter || value == zhro::kUnderscore || value == zhro::kColon;
}

bool ContinuesName(char byte) {
  const uint8_t value = ClassOf(byte);
  return StartsName(byte) || value == zhro::kDigit || value == zhro::kHyphen ||
         value == zhro::kFullStop;
}

// Returns the value of a hexadecimal digit, or 16 for any other character.
int32_t DigitValue(char digit) {
  if (digit >= '0' && digit <= '9') return digit - '0';
  if (digit >= 'a' && digit <= 'f') return digit - 'a' + 10;
  if (digit >= 'A' && digit <= 'F') return digit - 'A' + 10;
  return 16;
}

zHResult ReadNumber(int32_t* value, std::string_view digits, int32_t base, zHResult not_a_digit) {
  if (digits.empty()) return zhro::kUnexpectedEnd;
  int64_t number = 0;
  for (char digit : digits) {
    const int32_t digit_value = DigitValue(digit);
    if (digit_value >= base) return not_a_digit;
    number = number * base + digit_value;
    if (number > std::numeric_limits<int32_t>::max()) return zhro::kBadCharacterReference;
  }
  *value = static_cast<int32_t>(number);
  return 0;
}

}  // namespace

bool zHroUTF8Utils::IsValidUnicodeXMLCharacter(uint32_t code_point) {
  if (code_point < 0x20) return code_point == 0x9 || code_point == 0xA || code_point == 0xD;
  return code_point < 0xD800 || (code_point >= 0xE000 && code_point <= 0xFFFD) ||
         (code_point >= 0x10000 && code_point <= 0x10FFFF);
}

bool zHroUTF8Utils::IsValidXMLName(std::string_view name) {
  if (name.empty()) return false;
  bool first = true;
  while (!name.empty()) {
    const bool single = first ? StartsName(name[0]) : ContinuesName(name[0]);
    const size_t length = single ? 1 : SequenceLength(name);
    if (length == 0) return false;
    name.remove_prefix(length);
    first = false;
  }
  return true;
}

int32_t zHroUTF8Utils::UnicodeToUTF8Char(char* out, uint32_t code_point) {
  return static_cast<int32_t>(base::EncodeUtf8(code_point, out));
}

zHResult zHroUTF8Utils::ResolveCharRef(int32_t code_point, char* out, int32_t* length) {
  const bool valid = IsValidUnicodeXMLCharacter(static_cast<uint32_t>(code_point));
  *length = valid ? UnicodeToUTF8Char(out, static_cast<uint32_t>(code_point)) : 0;
  out[*length] = '\0';
  return valid ? 0 : zhro::kNotXmlCharacter;
}

zHResult zHroUTF8Utils::GetDecimalInteger(int32_t* value, std::string_view digits) {
  return ReadNumber(value, digits, 10, zhro::kNotDecimal);
}

zHResult zHroUTF8Utils::GetHexInteger(int32_t* value, std::string_view digits) {
  return ReadNumber(value, digits, 16, zhro::kNotHexadecimal);
}

zHResult UTF8ToUnicode(const char* bytes, int32_t length, uint32_t* code_point) {
  *code_point = 0;
  if (length < 1 || length > 6) return zhro::kBadUtf8Length;
  *code_point = static_cast<uint8_t>(bytes[0]) & kLeadPayload[length - 1];
  for (int32_t i = 1; i < length; ++i) {
    *code_point = *code_point << 6 | (static_cast<uint8_t>(bytes[i]) & kPayload);
  }
  return 0;
}

namespace kro::zHro::util {

bool isUTF8Bom(const char* bytes) { return bytes && std::string_view(bytes, 3) == "\xEF\xBB\xBF"; }

}  // namespace kro::zHro::util
