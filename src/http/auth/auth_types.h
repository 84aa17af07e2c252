// The types with which callers of the HTTP library answer challenges (kroHttpSetAuthInfoCallback).
#pragma once

#include <cstddef>
#include <cstdint>

enum KroHttpAuthType : int32_t {
  KRO_HTTP_AUTH_BASIC = 0,
  KRO_HTTP_AUTH_DIGEST = 1,
  KRO_HTTP_AUTH_PROXY_BASIC = 2,
  KRO_HTTP_AUTH_PROXY_DIGEST = 3,
};

// The size of the buffers for a user name and a password, including the NUL.
constexpr size_t KRO_HTTP_CREDENTIAL_SIZE = 256;

// The callback that provides a user name and a password when a server or a proxy asks for them for
// `realm`. It writes them to `username` and `password`, and returns a negative number if it has
// none. If it sets `*save`, kroHttpAuthCacheExport includes them.
//
// `need_entity` is always 0. `entity_body` and `entity_size` may be set, but have no effect: a
// challenge that asks for "auth-int" is answered with "auth".
using KroHttpAuthInfoCallback = int32_t (*)(int32_t request_id, KroHttpAuthType type,
                                            const char* realm, char* username, char* password,
                                            int32_t need_entity, uint8_t** entity_body,
                                            uint32_t* entity_size, int32_t* save, void* argument);
