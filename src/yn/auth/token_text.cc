// The functions of token_client.h that look at a token and need no server.

#include <algorithm>
#include <cstring>
#include <optional>
#include <utility>

#include "base/any_null.h"
#include "base/bytes.h"
#include "base/hex.h"
#include "base/text.h"
#include "platform/log.h"
#include "yn/auth/exchange/json_members.h"
#include "yn/auth/token_client.h"
#include "yn/ynext/util/base64.h"

namespace {

using kro::yn::auth::Member, kro::yn::auth::MemberParser;

constexpr size_t kLongestIdToken = sizeof(KroYnIdToken::text) - 1;
constexpr size_t kUsualTokenLength = 36;

int32_t ReadIssuer(std::string_view json, KroYnIdTokenInfo* info) {
  std::optional<uint32_t> issuer;
  MemberParser parser([&](const Member& member) {
    if (member.in_root && base::EqualIgnoringCase(member.name, "env_iss_id")) {
      issuer = static_cast<uint32_t>(member.Unsigned());
    }
    return 0;
  });
  if (const int32_t result = parser.Feed(json); result < 0) return result;
  if (!issuer) return KRO_YN_AUTH_ERROR_BAD_ANSWER;
  if (info != nullptr) info->env_issuer_id = *issuer;
  return 0;
}

int32_t Encode(auto encoder, const void* bytes, uint32_t count, char* text, uint32_t size) {
  if (text == nullptr || size < kroYnAuthTokenBase64EncodedSize(count)) return 0;
  const int32_t length = std::max(encoder(static_cast<const uint8_t*>(bytes), text, count), 0);
  text[length] = '\0';
  return length;
}

}  // namespace

int32_t kroYnAuthTokenParseIdToken(const char* id_token, KroYnIdTokenInfo* info) {
  if (id_token == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  std::string_view rest(id_token, strnlen(id_token, kLongestIdToken));
  base::TakeUntil(&rest, '.');
  const std::string_view payload = base::TakeUntil(&rest, '.');
  if (rest.starts_with('.') && rest.find_first_not_of('.') != rest.npos) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  if (payload.empty()) return KRO_YN_AUTH_ERROR_BAD_ANSWER;
  uint8_t json[kLongestIdToken / 4 * 3];
  const int32_t size = kroYnBase64UrlDecoder(payload.data(), payload.size(), json, sizeof json);
  return size < 0 ? size : ReadIssuer(base::AsText(std::span(json).first(size)), info);
}

int32_t kroYnAuthTokenCheckAccessToken(const char* access_token) {
  if (access_token == nullptr) return KRO_YN_ERROR_INVALID_ARGUMENT;
  const size_t length = strnlen(access_token, sizeof(KroYnAccessToken::text));
  if (length == kUsualTokenLength) return 0;
  if (length == 0 || length == sizeof(KroYnAccessToken::text)) {
    platform::Log("[YnAuthToken\t] %s() ************** Fatal error: %s [bug 39721] **********\n",
                  __func__, length == 0 ? "Token length is 0" : "Token is broken");
    return KRO_YN_AUTH_ERROR_BAD_ANSWER;
  }
  platform::Log(
      "[YnAuthToken\t] %s() ************** Warning : Token length is invalid(len=%zu) [bug 39721] "
      "**********\n",
      __func__, length);
  return 0;
}

int32_t kroYnAuthTokenBase64Encode(const void* bytes, uint32_t count, char* text, uint32_t size) {
  return Encode(kroYnBase64Encoder, bytes, count, text, size);
}

int32_t kroYnAuthTokenBase64UrlEncode(const void* bytes, uint32_t count, char* text,
                                      uint32_t size) {
  return Encode(kroYnBase64UrlEncoder, bytes, count, text, size);
}

int32_t kroYnAuthTokenBase64UrlDecodedSize(const char* text, uint32_t length) {
  return kroYnBase64UrlGetDecodeSize(text, length);
}

int32_t kroYnAuthTokenBase64UrlDecode(const char* text, uint32_t length, void* bytes, uint32_t size,
                                      uint32_t* count) {
  if (base::AnyNull(text, bytes, count) ||
      std::cmp_less(size, kroYnBase64UrlGetDecodeSize(text, length))) {
    return KRO_YN_ERROR_INVALID_ARGUMENT;
  }
  const int32_t result = kroYnBase64UrlDecoder(text, length, static_cast<uint8_t*>(bytes), size);
  if (result < 0) return result;
  *count = result;
  return 0;
}

void hexStrToBin(const char* text, uint8_t* bytes, uint32_t size) {
  const auto value = [](char digit) { return std::max(base::HexDigitValue(digit), 0); };
  for (; size != 0 && text[0] != '\0'; --size, text += 2) {
    const bool alone = text[1] == '\0';
    if (!alone || value(text[0]) != 0) *bytes++ = value(text[0]) << 4 | value(text[1]);
    if (alone) return;
  }
}
