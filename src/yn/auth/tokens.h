// What proves a user or a client to the online service. Every text ends with a NUL.
#pragma once

#include <cstdint>

#include "system/rtc/rtc.h"

// Also a refresh token, which has no expiry.
struct KroYnAccessToken {
  char text[256];
  KroRtcTick expires;  // on the network clock; 0 when unknown
};
static_assert(sizeof(KroYnAccessToken) == 264);

struct KroYnIdToken {
  char text[1537];
  KroRtcTick expires;
};
static_assert(sizeof(KroYnIdToken) == 1552);

// What an id token says.
struct KroYnIdTokenInfo {
  uint32_t env_issuer_id;
};

// Single sign-on: what a password is exchanged for.
struct KroYnSsoToken {
  char text[1025];
  uint8_t reserved[15];
};
static_assert(sizeof(KroYnSsoToken) == 1040);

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
