// Records for the texts with which users and clients identify themselves to the online service.
// Every text ends with a NUL.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

// An access token or a refresh token. A refresh token has no expiry.
struct KroYnAccessToken {
  char text[256];
  KroRtcTick expires;  // on the network clock; 0 when unknown
};
static_assert(sizeof(KroYnAccessToken) == 264);

// A text that is signed by the server, and says which user an access token is for.
struct KroYnIdToken {
  char text[1537];
  KroRtcTick expires;
};
static_assert(sizeof(KroYnIdToken) == 1552);

// What an id token says.
struct KroYnIdTokenInfo {
  uint32_t env_issuer_id;
};

// A single-sign-on token. The server issues it in exchange for a password, and all other tokens in
// exchange for it.
struct KroYnSsoToken {
  char text[1025];
  uint8_t reserved[15];
};
static_assert(sizeof(KroYnSsoToken) == 1040);

// A code that can be exchanged for tokens once.
struct KroYnAuthorizationCode {
  char text[129];
  uint8_t reserved[7];
};
static_assert(sizeof(KroYnAuthorizationCode) == 136);

struct KroYnClientId {
  char text[129];
  uint8_t reserved[7];
};
static_assert(sizeof(KroYnClientId) == 136);

struct KroYnClientSecret {
  char text[129];
};
