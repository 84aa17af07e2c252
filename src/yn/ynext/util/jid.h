// The online service's addresses: [user@]domain[/resource]. That of a user on a console is
//
//   online id @ label . label . environment . service domain / platform
//
// where the service domain is "service_domain" of device.conf. `needed` counts the NULs, and may be
// null when there is a buffer; a null buffer only measures; one that is too small gives
// KRO_YN_UTIL_ERROR_INSUFFICIENT.
#pragma once

#include <cstdint>

#include "yn/ynext/util/ids.h"

// The texts lie in the buffer that the caller gave with the record. Absent ones are empty.
struct KroYnJid {
  const char* user;
  const char* domain;
  const char* resource;
};

int32_t kroYnUtilParseJid(KroYnJid* jid, const char* text, char* buffer, uint32_t size,
                          uint32_t* needed);
int32_t kroYnUtilSerializeJid(const KroYnJid* jid, char* buffer, uint32_t size, uint32_t* needed);

// KRO_YN_UTIL_ERROR_INVALID_JID for another than a console's, and without a service domain.
int32_t kroYnUtilJidToYnId(KroYnId* id, const KroYnJid* jid);
int32_t kroYnUtilYnIdToJid(KroYnJid* jid, const KroYnId* id, char* buffer, uint32_t size,
                           uint32_t* needed);
