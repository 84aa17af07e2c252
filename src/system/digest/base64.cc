#include "system/digest/base64.h"

#include <array>
#include <cstddef>

namespace {

constexpr char m_encBase64[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

constexpr std::array<uint8_t, 256> s_base64decTbl = [] {
  std::array<uint8_t, 256> table;
  table.fill(255);
  for (uint8_t value = 0; value < 64; ++value) {
    table[static_cast<uint8_t>(m_encBase64[value])] = value;
  }
  table['='] = 0;
  return table;
}();

void EncodeGroup(char* text, uint32_t b0, uint32_t b1, uint32_t b2) {
  const uint32_t group = b0 << 16 | b1 << 8 | b2;
  text[0] = m_encBase64[group >> 18];
  text[1] = m_encBase64[group >> 12 & 63];
  text[2] = m_encBase64[group >> 6 & 63];
  text[3] = m_encBase64[group & 63];
}

}  // namespace

int32_t kroBase64Encoder(char* text, const void* data, uint32_t size) {
  if (text == nullptr || data == nullptr) return KRO_BASE64_ERROR_NULL;
  const auto* bytes = static_cast<const uint8_t*>(data);
  char* out = text;
  for (; size >= 3; size -= 3, bytes += 3, out += 4) {
    EncodeGroup(out, bytes[0], bytes[1], bytes[2]);
  }
  if (size > 0) {
    EncodeGroup(out, bytes[0], size == 2 ? bytes[1] : 0, 0);
    if (size == 1) out[2] = '=';
    out[3] = '=';
    out += 4;
  }
  *out = '\0';
  return static_cast<int32_t>(out - text);
}

int32_t kroBase64Decoder(void* data, const char* text, uint32_t length) {
  if (data == nullptr || text == nullptr) return KRO_BASE64_ERROR_NULL;
  const auto* in = reinterpret_cast<const uint8_t*>(text);
  auto* out = static_cast<uint8_t*>(data);
  bool padded = false;
  for (; length >= 4 && !padded; length -= 4, in += 4) {
    const uint32_t group = s_base64decTbl[in[0]] << 18 | s_base64decTbl[in[1]] << 12 |
                           s_base64decTbl[in[2]] << 6 | s_base64decTbl[in[3]];
    const ptrdiff_t count = in[2] == '=' ? 1 : in[3] == '=' ? 2 : 3;
    padded = count < 3;
    out[0] = static_cast<uint8_t>(group >> 16);
    if (count > 1) out[1] = static_cast<uint8_t>(group >> 8);
    if (count > 2) out[2] = static_cast<uint8_t>(group);
    out += count;
  }
  *out = '\0';
  return static_cast<int32_t>(out - static_cast<uint8_t*>(data));
}
