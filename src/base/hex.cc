#include "base/hex.h"

namespace base {

void WriteHex(ByteWriter& out, std::span<const uint8_t> bytes, HexCase letters) {
  const char* const digits = letters == HexCase::kLower ? "0123456789abcdef" : "0123456789ABCDEF";
  for (const uint8_t byte : bytes) {
    const char pair[] = {digits[byte >> 4], digits[byte & 15]};
    out.Text(std::string_view(pair, 2));
  }
}

std::string ToHex(std::span<const uint8_t> bytes, HexCase letters) {
  std::string text(2 * bytes.size(), '\0');
  ByteWriter out(text);
  WriteHex(out, bytes, letters);
  return text;
}

bool FromHex(std::string_view text, std::span<uint8_t> bytes) {
  if (text.size() != 2 * bytes.size()) return false;
  for (size_t i = 0; i < bytes.size(); ++i) {
    const int high = HexDigitValue(text[2 * i]);
    const int low = HexDigitValue(text[2 * i + 1]);
    if (high < 0 || low < 0) return false;
    bytes[i] = static_cast<uint8_t>(high << 4 | low);
  }
  return true;
}

}  // namespace base
