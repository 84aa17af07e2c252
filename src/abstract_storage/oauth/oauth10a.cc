#include "abstract_storage/oauth/oauth10a.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "base/base64.h"
#include "base/percent.h"
#include "platform/log.h"
#include "platform/random.h"
#include "system/digest/hmac.h"
#include "system/rtc/rtc.h"
#include "system/rtc/ticks.h"

namespace AbstractStorage {
namespace {

std::string Encoded(std::string_view text, bool (*keep)(char)) {
  std::string encoded;
  base::WriteAll(encoded,
                 [&](base::ByteWriter& out) { base::WritePercentEncoded(out, text, keep); });
  return encoded;
}

// Joins the parameters in the order that the signature needs (RFC 5849, 3.4.1.3.2).
std::string Normalized(const OAuth10A::Parameters& some, const OAuth10A::Parameters& more) {
  std::vector<std::pair<std::string, std::string>> pairs;
  for (const auto* parameters : {&some, &more}) {
    for (const auto& [name, value] : *parameters) {
      pairs.emplace_back(OAuth10A::EscEncode(name), OAuth10A::EscEncode(value));
    }
  }
  std::ranges::sort(pairs);
  std::string text;
  for (const auto& [name, value] : pairs) text += (text.empty() ? "" : "&") + name + "=" + value;
  return text;
}

}  // namespace

void OAuth10A::Init(std::string_view consumer_key, std::string_view consumer_secret,
                    std::string_view token, std::string_view token_secret) {
  consumer_key_ = consumer_key;
  token_ = token;
  signing_key_ = EscEncode(consumer_secret) + "&" + EscEncode(token_secret);
  ResetAuthorizeParams();
}

void OAuth10A::ResetAuthorizeParams(std::string timestamp, std::string nonce) {
  protocol_ = {{"oauth_nonce", std::move(nonce)},
               {"oauth_signature_method", "HMAC-SHA1"},
               {"oauth_timestamp", std::move(timestamp)},
               {"oauth_version", "1.0"}};
  if (!consumer_key_.empty()) protocol_["oauth_consumer_key"] = consumer_key_;
  if (!token_.empty()) protocol_["oauth_token"] = token_;
}

std::string OAuth10A::GetSignature(std::string_view method, std::string_view url,
                                   const Parameters& parameters) const {
  const std::string text = std::string(method) + "&" + EscEncode(url) + "&" +
                           EscEncode(Normalized(parameters, protocol_));
  uint8_t digest[20];
  kroHmacSha1Digest(signing_key_.data(), static_cast<uint32_t>(signing_key_.size()), text.data(),
                    static_cast<uint32_t>(text.size()), digest);
  std::string signature;
  base::WriteAll(signature, [&](base::ByteWriter& out) { base::WriteBase64(out, digest); });
  return signature;
}

std::string OAuth10A::GetAuthorizeHeader(std::string_view method, std::string_view url,
                                         const Parameters& parameters) const {
  std::string header = "OAuth ";
  for (const auto& [name, value] : protocol_) header += name + "=\"" + EscEncode(value) + "\", ";
  return header + "oauth_signature=\"" + EscEncode(GetSignature(method, url, parameters)) + "\"";
}

std::string OAuth10A::EscEncode(std::string_view text) { return Encoded(text, base::IsUnreserved); }

std::string OAuth10A::FormEncode(std::string_view text) {
  std::string encoded = Encoded(text, [](char c) { return c == ' ' || base::IsUnreserved(c); });
  std::ranges::replace(encoded, ' ', '+');
  return encoded;
}

std::string OAuth10A::GetTimestamp() {
  KroRtcTick now = rtc::kYear1970;
  if (const int32_t result = kroRtcGetCurrentNetworkTick(&now); result != 0) {
    platform::Log("[TWITTER]kroRtcGetCurrentNetworkTick WARING use user time (%#x)\n", result);
    kroRtcGetCurrentTick(&now);
  }
  return std::to_string(static_cast<int64_t>(now - rtc::kYear1970) / 1'000'000);
}

std::string OAuth10A::GetNonce() {
  constexpr std::string_view kAlphabet =
      "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789_";
  uint8_t random[1 + 30];
  platform::FillRandom(random);
  std::string nonce;
  for (const uint8_t byte : std::span(random).subspan(1, 15 + random[0] % 16)) {
    nonce += kAlphabet[byte % kAlphabet.size()];
  }
  return nonce;
}

}  // namespace AbstractStorage
