#include "yn/ynext/json/json_escape.h"

#include <optional>

#include "base/hex.h"
#include "base/number.h"
#include "base/utf8.h"
#include "yn/ynext/util/byte_search.h"
#include "yn/ynext/util/text_output.h"

namespace kro::yn {
namespace {

// The letter of each short escape, and the character that it stands for: "\n" is a line feed.
constexpr std::string_view kLetters = "\"/\\bfnrt";
constexpr std::string_view kMeanings = "\"/\\\b\f\n\r\t";

constexpr uint32_t kUnitLength = 6;  // "\uXXXX"
constexpr uint32_t kPairLength = 2 * kUnitLength;

// Returns the value of the "\uXXXX" at `offset`. It looks only at the digits.
std::optional<uint16_t> Unit(std::string_view text, size_t offset) {
  return base::ParseNumber<uint16_t>(text.substr(offset + 2, 4), 16);
}

bool IsHighSurrogate(uint16_t unit) { return (unit & 0xfc00) == 0xd800; }
bool IsLowSurrogate(uint16_t unit) { return (unit & 0xfc00) == 0xdc00; }

Character Encoded(uint32_t code_point, uint32_t used) {
  char bytes[6];
  return Character::Of({bytes, base::EncodeUtf8(code_point, bytes)}, used);
}

Character DecodeUnicodeEscape(std::string_view text) {
  if (text.size() < kUnitLength) return {Character::kIncomplete, kUnitLength};
  const std::optional<uint16_t> high = Unit(text, 0);
  if (!high) return {Character::kDamaged, kUnitLength};
  if (!IsHighSurrogate(*high)) return Encoded(*high, kUnitLength);
  if (text.size() < kPairLength) return {Character::kIncomplete, kPairLength};
  const std::optional<uint16_t> low = Unit(text, kUnitLength);
  if (!low || !IsLowSurrogate(*low)) return {Character::kDamaged, kPairLength};
  return Encoded(0x10000 + ((*high & 0x3ff) << 10 | (*low & 0x3ff)), kPairLength);
}

Character Decode(std::string_view text) {
  if (text.front() != '\\') return DecodeUtf8(text);
  if (text.size() < 2) return {Character::kIncomplete, 2};
  if (text[1] == 'u') return DecodeUnicodeEscape(text);
  const size_t place = kLetters.find(text[1]);
  if (place == kLetters.npos) return Character::Of("\\", 1);
  return Character::Of(kMeanings.substr(place, 1), 2);
}

bool HasUnitAt(std::string_view text, size_t offset) {
  return text.size() >= offset + kUnitLength && text.substr(offset).starts_with("\\u");
}

// Decodes a whole string. The result depends only on the last "\u" escape: it is a failure if that
// one has wrong digits.
int32_t Unescape(std::string_view text, base::ByteWriter& out) {
  bool good_digits = true;
  while (!text.empty()) {
    Character character = Decode(text);
    if (HasUnitAt(text, 0)) {
      const bool claims_pair = character.used == kPairLength;
      const bool is_pair = claims_pair && HasUnitAt(text, kUnitLength);
      good_digits = Unit(text, is_pair ? kUnitLength : 0).has_value();
      if (claims_pair && !is_pair) character.status = Character::kDamaged;
    }
    if (character.status != Character::kWhole) character = Character::Of(text.substr(0, 1), 1);
    out.Text(character.text());
    text.remove_prefix(character.used);
  }
  return good_digits ? 0 : KRO_YN_UTIL_ERROR_INSUFFICIENT;
}

}  // namespace

Character NextJsonEscape(std::string_view text) {
  const Character character = Decode(text);
  const std::string_view claimed = text.substr(0, character.used);
  for (uint32_t i = 2; i < claimed.size(); ++i) {
    const bool may_be_second_unit =
        i == kUnitLength && (i + 1 == text.size() || text[i + 1] == 'u');
    if (text[i] == '"' || (text[i] == '\\' && !may_be_second_unit)) return {Character::kDamaged, i};
  }
  return character;
}

void WriteJsonEscaped(base::ByteWriter& out, std::string_view text) {
  while (true) {
    const size_t plain = LengthBefore(text, [](auto byte) {
      return (byte < 0x20) | (byte == '"') | (byte == '/') | (byte == '\\');
    });
    out.Text(text.substr(0, plain));
    if (plain == text.size()) return;
    if (const size_t place = kMeanings.find(text[plain]); place != kMeanings.npos) {
      out.Text("\\", kLetters.substr(place, 1));
    } else {
      out.Text("\\u00");
      base::WriteHex(out, base::AsBytes(text.substr(plain, 1)), base::HexCase::kUpper);
    }
    text.remove_prefix(plain + 1);
  }
}

}  // namespace kro::yn

int32_t kroYnUtilJsonGetOneChar(char* out, uint32_t size, const char* in, uint32_t in_length,
                                uint32_t* length, uint32_t* used) {
  return kro::yn::GetOneChar(kro::yn::Decode, out, size, in, in_length, length, used);
}

int32_t kroYnUtilJsonUnescape(char* out, uint32_t size, const char* in, int32_t in_length,
                              uint32_t* length) {
  return kro::yn::ConvertText(kro::yn::Unescape, out, size, in, in_length, length);
}
