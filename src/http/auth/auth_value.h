// The answer to a challenge: the value of "Authorization" or "Proxy-Authorization".
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>

#include "http/auth/challenge.h"
#include "http/header/request_header.h"

namespace http {

// Of each, 256 characters count.
struct Credentials {
  std::string_view username;
  std::string_view password;
};

// Basic or Digest, as the challenge asks. Digest signs the method and the target of `request`, and
// for "auth-int" its `entity_body`; it gives kBadMethod for a custom method, and kBadArgument for
// texts that would end the header line. Throws std::bad_alloc when the memory of `out` ends.
int32_t createAuthValue(const Challenge& challenge, const Credentials& credentials,
                        const RequestHead& request, std::string_view entity_body,
                        std::pmr::string& out);

}  // namespace http
