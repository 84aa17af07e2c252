#include "base/base64.h"

#include <algorithm>
#include <array>

namespace base {
namespace {

constexpr char kDigits[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

// What each character stands for, or -1 if it isn't in the alphabet.
constexpr std::array<int8_t, 256> kValues = [] {
  std::array<int8_t, 256> values;
  values.fill(-1);
  for (int8_t value = 0; value < 64; ++value) values[static_cast<uint8_t>(kDigits[value])] = value;
  return values;
}();

}  // namespace

void WriteBase64(ByteWriter& out, std::span<const uint8_t> bytes) {
  while (!bytes.empty()) {
    const size_t count = std::min<size_t>(bytes.size(), 3);
    uint32_t group = 0;
    for (size_t i = 0; i < count; ++i) group |= bytes[i] << (16 - 8 * i);
    char text[] = {'=', '=', '=', '='};
    for (size_t i = 0; i <= count; ++i) text[i] = kDigits[group >> (18 - 6 * i) & 63];
    out.Text(std::string_view(text, 4));
    bytes = bytes.subspan(count);
  }
}

bool WriteBase64Decoded(ByteWriter& out, std::string_view text) {
  bool well_formed = true;
  for (size_t count = 3; text.size() >= 4 && count == 3; text.remove_prefix(4)) {
    count = text[2] == '=' ? 1 : text[3] == '=' ? 2 : 3;
    uint32_t group = 0;
    for (size_t i = 0; i < 4; ++i) {
      const int value = kValues[static_cast<uint8_t>(text[i])];
      well_formed &= i <= count ? value >= 0 : text[i] == '=';
      if (text[i] != '=') group |= static_cast<uint8_t>(value) << (18 - 6 * i);
    }
    for (size_t i = 0; i < count; ++i) out.Big<uint8_t>(group >> (16 - 8 * i) & 0xff);
  }
  return well_formed && text.empty();
}

}  // namespace base
