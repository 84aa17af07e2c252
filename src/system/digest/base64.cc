#include "system/digest/base64.h"

#include "base/base64.h"

int32_t kroBase64Encoder(char* text, const void* data, uint32_t size) {
  if (text == nullptr || data == nullptr) return KRO_BASE64_ERROR_NULL;
  base::ByteWriter out(std::span(text, base::Base64Length(size)));
  base::WriteBase64(out, {static_cast<const uint8_t*>(data), size});
  text[out.size()] = '\0';
  return static_cast<int32_t>(out.size());
}

int32_t kroBase64Decoder(void* data, const char* text, uint32_t length) {
  if (data == nullptr || text == nullptr) return KRO_BASE64_ERROR_NULL;
  auto* const bytes = static_cast<uint8_t*>(data);
  base::ByteWriter out(std::span(bytes, length / 4 * 3));
  base::WriteBase64Decoded(out, {text, length});
  bytes[out.size()] = 0;
  return static_cast<int32_t>(out.size());
}
