// JIDs, the addresses of the online service: [user@]domain[/resource]. The JID of a user on a
// console is
//
//   online id @ label . label . environment . service domain / platform
//
// for example "Alice@ab.gb.yn.DOMAIN/kx9", where DOMAIN stands for the service domain
// ("service_domain" in device.conf). Each of the two labels has two characters.
//
// Functions that take a `buffer` store the size that they need in `needed`, including the NULs.
// `needed` may be null if there is a buffer. If `buffer` is null, they only measure. If it is too
// small, they return KRO_YN_UTIL_ERROR_INSUFFICIENT.
#pragma once

#include <cstdint>

#include "yn/ynext/util/ids.h"

// The parts of a JID. The texts are in the buffer that the caller passed together with the record.
// A missing part is an empty text.
struct KroYnJid {
  const char* user;
  const char* domain;
  const char* resource;
};

// Splits a JID into its parts.
int32_t kroYnUtilParseJid(KroYnJid* jid, const char* text, char* buffer, uint32_t size,
                          uint32_t* needed);
// Writes a JID as text.
int32_t kroYnUtilSerializeJid(const KroYnJid* jid, char* buffer, uint32_t size, uint32_t* needed);

// Converts a JID to a user's id. Returns KRO_YN_UTIL_ERROR_INVALID_JID if it isn't the JID of a
// user on a console, or if device.conf has no service domain.
int32_t kroYnUtilJidToYnId(KroYnId* id, const KroYnJid* jid);
// Converts a user's id to a JID in the console's environment. Returns KRO_YN_UTIL_ERROR_INVALID_JID
// if device.conf has no service domain.
int32_t kroYnUtilYnIdToJid(KroYnJid* jid, const KroYnId* id, char* buffer, uint32_t size,
                           uint32_t* needed);
