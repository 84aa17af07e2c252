#include "base/utf8.h"

namespace base {

size_t EncodeUtf8(uint32_t code_point, char* out) {
  // The largest code point for each number of bytes that follow the first one.
  constexpr uint32_t kLargest[] = {0x7F, 0x7FF, 0xFFFF, 0x1FFFFF, 0x3FFFFFF, 0x7FFFFFFF};
  // The upper bits of the first byte, which tell how many bytes follow.
  constexpr uint8_t kLeadPrefix[] = {0x00, 0xC0, 0xE0, 0xF0, 0xF8, 0xFC};

  if (code_point > kLargest[5]) return 0;
  size_t last = 0;
  while (code_point > kLargest[last]) ++last;
  for (size_t i = last; i > 0; --i) {
    out[i] = static_cast<char>(0x80 | (code_point & 0x3F));
    code_point >>= 6;
  }
  out[0] = static_cast<char>(kLeadPrefix[last] | code_point);
  return last + 1;
}

}  // namespace base
