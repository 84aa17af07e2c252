// The answer to a challenge: the value of "Authorization" or "Proxy-Authorization".
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>

#include "http/auth/challenge.h"
#include "http/header/request_header.h"

namespace http {

// A user name and a password. Only the first 256 characters of each are used.
struct Credentials {
  std::string_view username;
  std::string_view password;
};

// Writes the value that answers a challenge, Basic or Digest, as the challenge asks. A Digest
// answer signs the method and the target of `request`, and also `entity_body` if the challenge asks
// for "auth-int".
//
// A Digest answer fails with kBadMethod if `request` has a custom method, and with kBadArgument if
// one of the answer's texts has a line end or a NUL. If the memory of `out` is full, the function
// throws std::bad_alloc or returns kNoMemory.
int32_t createAuthValue(const Challenge& challenge, const Credentials& credentials,
                        const RequestHead& request, std::string_view entity_body,
                        std::pmr::string& out);

}  // namespace http
