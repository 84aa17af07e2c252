#include "yn/ynext/util/base64.h"

#include <algorithm>
#include <string_view>

#include "base/base64.h"

namespace {

// Translates a digit of either alphabet into the other.
char OtherAlphabet(char digit) {
  constexpr std::string_view kPairs = "+-/_";
  const size_t place = kPairs.find(digit);
  return place == kPairs.npos ? digit : kPairs[place ^ 1];
}

int32_t Decode(std::string_view text, base::ByteWriter& out) {
  if (text.empty() || text.size() % 4 != 0) return KRO_YN_ARCH_ERROR_BASE64_LENGTH;
  return base::WriteBase64Decoded(out, text) ? out.size() : KRO_YN_ARCH_ERROR_BASE64_CHARACTER;
}

int32_t DecodeUrl(std::string_view text, base::ByteWriter& out) {
  do {
    const std::string_view digits = text.substr(0, 4);
    text.remove_prefix(digits.size());
    char group[] = "====";
    std::ranges::transform(digits, group, OtherAlphabet);
    const bool padded_too_early = group[3] == '=' && !text.empty();
    if (padded_too_early || !base::WriteBase64Decoded(out, {group, 4})) {
      return KRO_YN_ARCH_ERROR_BASE64_CHARACTER;
    }
  } while (!text.empty());
  return out.size();
}

int32_t DecodeInto(auto decode, std::string_view text, std::span<uint8_t> bytes) {
  base::ByteWriter out(bytes);
  const int32_t result = decode(text, out);
  return result < 0 || out.ok() ? result : KRO_YN_ARCH_ERROR_BASE64_LENGTH;
}

}  // namespace

int32_t kroYnBase64Encoder(const uint8_t* bytes, char* text, uint32_t count) {
  base::ByteWriter out{std::span(text, base::Base64Length(count))};
  base::WriteBase64(out, {bytes, count});
  return out.size();
}

int32_t kroYnBase64UrlEncoder(const uint8_t* bytes, char* text, uint32_t count) {
  char* end = text;
  for (uint32_t done = 0; done < count; done += 3) {
    const uint32_t piece = std::min(count - done, 3u);
    char group[4];
    kroYnBase64Encoder(bytes + done, group, piece);
    end = std::transform(group, group + piece + 1, end, OtherAlphabet);
  }
  return end - text;
}

int32_t kroYnBase64Decoder(const char* text, uint32_t length, uint8_t* bytes, uint32_t size) {
  return DecodeInto(Decode, {text, length}, {bytes, size});
}

int32_t kroYnBase64UrlDecoder(const char* text, uint32_t length, uint8_t* bytes, uint32_t size) {
  return DecodeInto(DecodeUrl, {text, length}, {bytes, size});
}

int32_t kroYnBase64GetDecodeSize(const char* text, uint32_t length) {
  base::ByteWriter measure;
  return Decode({text, length}, measure);
}

int32_t kroYnBase64UrlGetDecodeSize(const char* text, uint32_t length) {
  base::ByteWriter measure;
  return DecodeUrl({text, length}, measure);
}
