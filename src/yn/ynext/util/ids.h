// The records that identify a user and a title, and functions on them.
//
// A null pointer is refused: with KRO_YN_UTIL_ERROR_INVALID_ARGUMENT by functions that begin with
// kroYnUtil, and with KRO_YN_ERROR_INVALID_ARGUMENT by all others.
#pragma once

#include <cstdint>

#include "yn/ynext/yn_error.h"

constexpr uint32_t KRO_YN_ONLINE_ID_MAX_LENGTH = 16;

// The name that a user has chosen.
struct KroYnOnlineId {
  char data[KRO_YN_ONLINE_ID_MAX_LENGTH];  // ends with a NUL unless it is full
  char term;
  char reserved[3];
};
static_assert(sizeof(KroYnOnlineId) == 20);

// A user's whole address in the online service.
struct KroYnId {
  KroYnOnlineId handle;
  char domain[4];    // the first two labels of the JID's domain (jid.h), two characters each
  char platform[4];  // padded with NULs; may be empty
  uint8_t valid;     // has to be 1, or calls return KRO_YN_UTIL_ERROR_INVALID_YN_ID
  uint8_t reserved[7];
};
static_assert(sizeof(KroYnId) == 36);

// Identifies a title. As text it is the nine characters of `data`, "_", and `num` in two digits.
struct KroYnCommunicationId {
  char data[9];
  char term;
  uint8_t num;
  uint8_t reserved;
};

// Returns 0 if the ids are equal, and otherwise KRO_YN_UTIL_ERROR_NOT_MATCH. The comparison is
// case-sensitive.
int32_t kroYnCmpOnlineId(const KroYnOnlineId* a, const KroYnOnlineId* b);
// Returns 0 if the ids are equal, and otherwise KRO_YN_UTIL_ERROR_NOT_MATCH. The comparison is
// case-sensitive. An empty platform matches any other.
int32_t kroYnCmpYnId(const KroYnId* a, const KroYnId* b);
// Sets `order` to -1 if `a` comes before `b`, to 0 if they are equal, and otherwise to 1. An empty
// platform counts as "kx9".
int32_t kroYnCmpYnIdInOrder(const KroYnId* a, const KroYnId* b, int32_t* order);

enum KroYnPlatformType : int32_t {
  KRO_YN_PLATFORM_TYPE_NONE,
  KRO_YN_PLATFORM_TYPE_JR5,
  KRO_YN_PLATFORM_TYPE_ZW2,
  KRO_YN_PLATFORM_TYPE_KX9,
};
// Returns the platform of the id, or KRO_YN_ERROR_UNKNOWN_PLATFORM_TYPE if it isn't one of
// KroYnPlatformType.
int32_t kroYnGetPlatformType(const KroYnId* id);
// Sets the platform. Returns KRO_YN_ERROR_UNKNOWN_PLATFORM_TYPE unless `type` is a
// KroYnPlatformType.
int32_t kroYnSetPlatformType(KroYnId* id, int32_t type);
// Sets the platform to "kx9" if the id has none, or in any case if `reset` is not 0.
int32_t kroYnUtilCanonicalizeYnIdForKx9(KroYnId* id, int32_t reset);
// Sets the platform to "zw2" if the id has none, or in any case if `reset` is not 0.
int32_t kroYnUtilCanonicalizeYnIdForZw2(KroYnId* id, int32_t reset);

// Reads a title's id from text. Returns KRO_YN_UTIL_ERROR_INVALID_TITLE_ID if the text is
// malformed.
int32_t kroYnUtilParseTitleId(KroYnCommunicationId* id, const char* text);
// Writes a title's id as text. Returns KRO_YN_UTIL_ERROR_INVALID_TITLE_ID if `num` is above 99.
int32_t kroYnUtilBuildTitleId(const KroYnCommunicationId* id, char* text, uint32_t size);
