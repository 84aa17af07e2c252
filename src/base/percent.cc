#include "base/percent.h"

#include "base/hex.h"

namespace base {

void WritePercentEncoded(ByteWriter& out, std::string_view text, bool (*keep)(char)) {
  for (const uint8_t byte : AsBytes(text)) {
    if (keep(static_cast<char>(byte))) {
      out.Big<uint8_t>(byte);
    } else {
      out.Text("%");
      WriteHex(out, {&byte, 1}, HexCase::kUpper);
    }
  }
}

bool WritePercentDecoded(ByteWriter& out, std::string_view text) {
  for (size_t at = 0; at < text.size(); ++at) {
    auto byte = static_cast<uint8_t>(text[at]);
    if (byte == '%') {
      if (!FromHex(text.substr(at + 1, 2), {&byte, 1})) return false;
      at += 2;
    }
    out.Big<uint8_t>(byte);
  }
  return true;
}

}  // namespace base
