#include "http/auth/challenge.h"

#include <algorithm>

#include "base/text.h"
#include "http/header/response_header.h"
#include "http/http_error.h"

namespace http {
namespace {

constexpr struct {
  std::string_view name;
  OptionalText Challenge::*text;
} kParameters[] = {{"realm", &Challenge::realm},   {"nonce", &Challenge::nonce},
                   {"opaque", &Challenge::opaque}, {"algorithm", &Challenge::algorithm},
                   {"qop", &Challenge::qop},       {"domain", &Challenge::domain}};

// Takes the text before the first character of `ends` off the front of `rest`.
std::string_view TakeUpTo(std::string_view& rest, std::string_view ends) {
  const std::string_view taken = rest.substr(0, rest.find_first_of(ends));
  rest.remove_prefix(taken.size());
  return taken;
}

// Takes a parameter off the front of `rest` and returns its value. A value in quotes ends at the
// next quote, even if a backslash comes before that quote.
OptionalText getAuthValue(std::string_view& rest) {
  TakeUpTo(rest, "=");
  if (rest.empty()) return std::nullopt;
  rest = base::SkipWhiteSpace(rest.substr(1));
  if (!rest.starts_with('"')) return base::TrimWhiteSpace(TakeUpTo(rest, ",\n"));
  rest.remove_prefix(1);
  const std::string_view value = TakeUpTo(rest, "\"");
  TakeUpTo(rest, ",\n");
  return value;
}

void ReadParameters(std::string_view rest, Challenge& challenge) {
  while (!rest.empty()) {
    const auto* parameter = std::ranges::find_if(kParameters, [rest](auto& known) {
      return base::StartsWithIgnoringCase(rest, known.name);
    });
    if (parameter != std::end(kParameters)) {
      if (const OptionalText value = getAuthValue(rest)) challenge.*parameter->text = value;
    } else if (base::StartsWithIgnoringCase(rest, "stale")) {
      challenge.stale = base::StartsWithIgnoringCase(getAuthValue(rest).value_or(""), "true");
    } else {
      rest.remove_prefix(1);
    }
  }
  constexpr std::string_view kAuth = "auth";
  if (challenge.qop && base::StartsWithIgnoringCase(*challenge.qop, kAuth)) {
    challenge.qop = challenge.qop->substr(0, kAuth.size());
  }
}

}  // namespace

int32_t _kroHttpParseAuth(Challenge& challenge, std::string_view header, int32_t status) {
  const bool proxy = status == kProxyUnauthorized;
  if (!proxy && status != kUnauthorized) return kNotFound;
  const auto value = TakeField(header, proxy ? "Proxy-Authenticate" : "WWW-Authenticate");
  if (!value) return kNotFound;
  if (value->empty()) return kBadResponse;

  challenge = {};
  if (base::StartsWithIgnoringCase(*value, "Basic")) {
    challenge.type = proxy ? KRO_HTTP_AUTH_PROXY_BASIC : KRO_HTTP_AUTH_BASIC;
  } else if (base::StartsWithIgnoringCase(*value, "Digest")) {
    challenge.type = proxy ? KRO_HTTP_AUTH_PROXY_DIGEST : KRO_HTTP_AUTH_DIGEST;
  } else {
    return kUnknownAuthType;
  }
  ReadParameters(value->substr(std::string_view(challenge.digest() ? "Digest" : "Basic").size()),
                 challenge);
  return 0;
}

StoredChallenge::StoredChallenge(const Challenge& challenge, std::pmr::memory_resource* memory)
    : challenge_(challenge), texts_(KeepTexts(challenge_, kChallengeTexts, memory)) {}

void StoredChallenge::Assign(const Challenge& challenge) {
  StoredChallenge copy(challenge, texts_.get_allocator().resource());
  texts_.swap(copy.texts_);
  challenge_ = copy.challenge_;
}

}  // namespace http
