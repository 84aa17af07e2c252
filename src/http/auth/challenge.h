// Challenges: what a server or a proxy sends when it wants a user name and a password. Results are
// in http/http_error.h.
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

// One challenge. Its texts are views into a response's header, an export or a StoredChallenge.
struct Challenge {
  KroHttpAuthType type = KRO_HTTP_AUTH_BASIC;
  OptionalText realm;
  OptionalText qop;
  OptionalText nonce;
  OptionalText opaque;
  OptionalText algorithm;
  OptionalText domain;
  bool stale = false;  // the credentials were right, but were sent with a nonce that is too old

  bool of_proxy() const {
    return type == KRO_HTTP_AUTH_PROXY_BASIC || type == KRO_HTTP_AUTH_PROXY_DIGEST;
  }
  bool digest() const { return type == KRO_HTTP_AUTH_DIGEST || type == KRO_HTTP_AUTH_PROXY_DIGEST; }
};

// The texts of a challenge, in the order in which an export has them.
inline constexpr std::array kChallengeTexts = {&Challenge::realm,     &Challenge::qop,
                                               &Challenge::nonce,     &Challenge::opaque,
                                               &Challenge::algorithm, &Challenge::domain};

// Reads the first challenge in the header of a response with that status. Returns kNotFound if
// there is none, kBadResponse if it is empty, and kUnknownAuthType if it is neither Basic nor
// Digest.
int32_t _kroHttpParseAuth(Challenge& challenge, std::string_view header, int32_t status);

// A copy of a challenge that owns its texts. Throws std::bad_alloc if there is no memory.
class StoredChallenge {
 public:
  StoredChallenge(const Challenge& challenge, std::pmr::memory_resource* memory);
  StoredChallenge(const StoredChallenge&) = delete;
  StoredChallenge& operator=(const StoredChallenge&) = delete;

  // Replaces the challenge with a copy of another one. If that throws, the old one stays.
  void Assign(const Challenge& challenge);

  const Challenge& operator*() const { return challenge_; }
  const Challenge* operator->() const { return &challenge_; }

 private:
  Challenge challenge_;
  std::pmr::vector<char> texts_;
};

}  // namespace http
