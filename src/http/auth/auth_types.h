// What callers of the HTTP library see of authentication.
#pragma once

#include <cstddef>
#include <cstdint>

enum KroHttpAuthType : int32_t {
  KRO_HTTP_AUTH_BASIC = 0,
  KRO_HTTP_AUTH_DIGEST = 1,
  KRO_HTTP_AUTH_PROXY_BASIC = 2,
  KRO_HTTP_AUTH_PROXY_DIGEST = 3,
};

// The room for a user name or a password, with its NUL.
constexpr size_t KRO_HTTP_CREDENTIAL_SIZE = 256;

// Asked for the credentials of `realm`, which it writes to `username` and `password`; a negative
// answer says that there are none. `need_entity` is 0. `entity_body` and `entity_size` may receive
// the body for Digest's "auth-int". Credentials with `*save` set are exported with the cache.
using KroHttpAuthInfoCallback = int32_t (*)(int32_t request_id, KroHttpAuthType type,
                                            const char* realm, char* username, char* password,
                                            int32_t need_entity, uint8_t** entity_body,
                                            uint32_t* entity_size, int32_t* save, void* argument);
