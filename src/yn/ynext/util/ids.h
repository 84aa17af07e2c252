// The records that name a user and a title. Null pointers are refused: with
// KRO_YN_UTIL_ERROR_INVALID_ARGUMENT by the calls that begin with kroYnUtil, else with
// KRO_YN_ERROR_INVALID_ARGUMENT.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

constexpr uint32_t KRO_YN_ONLINE_ID_MAX_LENGTH = 16;

struct KroYnOnlineId {
  char data[KRO_YN_ONLINE_ID_MAX_LENGTH];  // ends at a NUL, or is full
  char term;
  char reserved[3];
};
static_assert(sizeof(KroYnOnlineId) == 20);

struct KroYnId {
  KroYnOnlineId handle;
  char domain[4];    // the two labels that the domain of the user's JID begins with
  char platform[4];  // padded with NULs; may be empty
  uint8_t valid;     // 1; else calls give KRO_YN_UTIL_ERROR_INVALID_YN_ID
  uint8_t reserved[7];
};
static_assert(sizeof(KroYnId) == 36);

// As a text: the nine characters, "_", and the number in two digits.
struct KroYnCommunicationId {
  char data[9];
  char term;
  uint8_t num;
  uint8_t reserved;
};

// 0 or KRO_YN_UTIL_ERROR_NOT_MATCH. Case counts; an empty platform matches any.
int32_t kroYnCmpOnlineId(const KroYnOnlineId* a, const KroYnOnlineId* b);
int32_t kroYnCmpYnId(const KroYnId* a, const KroYnId* b);
// -1, 0 or 1 in `order`. An empty platform counts as "kx9".
int32_t kroYnCmpYnIdInOrder(const KroYnId* a, const KroYnId* b, int32_t* order);

enum KroYnPlatformType : int32_t {
  KRO_YN_PLATFORM_TYPE_NONE,
  KRO_YN_PLATFORM_TYPE_JR5,
  KRO_YN_PLATFORM_TYPE_ZW2,
  KRO_YN_PLATFORM_TYPE_KX9,
};
// KRO_YN_ERROR_UNKNOWN_PLATFORM_TYPE for any other.
int32_t kroYnGetPlatformType(const KroYnId* id);
int32_t kroYnSetPlatformType(KroYnId* id, int32_t type);
// Gives the id this platform if it has none, or if `reset` is not 0.
int32_t kroYnUtilCanonicalizeYnIdForKx9(KroYnId* id, int32_t reset);
int32_t kroYnUtilCanonicalizeYnIdForZw2(KroYnId* id, int32_t reset);

// KRO_YN_UTIL_ERROR_INVALID_TITLE_ID for a text of another form, and for a number above 99.
int32_t kroYnUtilParseTitleId(KroYnCommunicationId* id, const char* text);
int32_t kroYnUtilBuildTitleId(const KroYnCommunicationId* id, char* text, uint32_t size);
