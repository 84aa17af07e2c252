// What a server or a proxy says when it wants credentials. Results: http/http_error.h.
#pragma once

#include <array>
#include <cstdint>
#include <memory_resource>
#include <string_view>
#include <vector>

#include "http/auth/auth_types.h"
#include "http/record_texts.h"

namespace http {

constexpr int32_t kUnauthorized = 401;
constexpr int32_t kProxyUnauthorized = 407;

// Its texts lie elsewhere: in a response's header, in an export, in a StoredChallenge.
struct Challenge {
  KroHttpAuthType type = KRO_HTTP_AUTH_BASIC;
  OptionalText realm;
  OptionalText qop;
  OptionalText nonce;
  OptionalText opaque;
  OptionalText algorithm;
  OptionalText domain;
  bool stale = false;  // the credentials were right, only their nonce was too old

  bool of_proxy() const {
    return type == KRO_HTTP_AUTH_PROXY_BASIC || type == KRO_HTTP_AUTH_PROXY_DIGEST;
  }
  bool digest() const { return type == KRO_HTTP_AUTH_DIGEST || type == KRO_HTTP_AUTH_PROXY_DIGEST; }
};

// In the order of an export.
inline constexpr std::array kChallengeTexts = {&Challenge::realm,     &Challenge::qop,
                                               &Challenge::nonce,     &Challenge::opaque,
                                               &Challenge::algorithm, &Challenge::domain};

// Reads the first challenge in the header of a response with that status. kNotFound when there is
// none, kBadResponse when it is empty, kUnknownAuthType when it is neither Basic nor Digest.
int32_t _kroHttpParseAuth(Challenge& challenge, std::string_view header, int32_t status);

// A copy of a challenge that owns its texts. Throws std::bad_alloc when memory ends.
class StoredChallenge {
 public:
  StoredChallenge(const Challenge& challenge, std::pmr::memory_resource* memory);
  StoredChallenge(const StoredChallenge&) = delete;
  StoredChallenge& operator=(const StoredChallenge&) = delete;

  // After a failure it is as it was.
  void Assign(const Challenge& challenge);

  const Challenge& operator*() const { return challenge_; }
  const Challenge* operator->() const { return &challenge_; }

 private:
  Challenge challenge_;
  std::pmr::vector<char> texts_;
};

}  // namespace http
