// An account's id as JID text, and the scopes that the manager asks the servers for.
#pragma once

#include <cstdint>

#include "yn/ynext/util/ids.h"

// Writes the id as "Alice@ab.gb.yn.DOMAIN/kx9". If it can't be converted or doesn't fit, nothing is
// written and the result is KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT.
int32_t kroYnManagerUtilConvertYnIdToJid(const KroYnId* id, char* buffer, uint32_t size);
// Reads an id from a text such as "Alice@ab.gb.yn.DOMAIN/kx9".
int32_t kroYnManagerUtilConvertJidToYnId(const char* jid, KroYnId* id);

// The size of a buffer that has room for any scope list.
constexpr uint32_t KRO_YN_MANAGER_SCOPE_LIST_SIZE = 1025;
// Lists the scopes that the main system may ask the servers for. A list that is too long for the
// buffer is truncated.
int32_t kroYnManagerUtilGetHulScopeList(char* buffer, uint32_t size);
// Lists the scopes that the coprocessor may ask the servers for.
int32_t kroYnManagerUtilGetHulRyxScopeList(char* buffer, uint32_t size);

// Does nothing, since the coprocessor has no screen.
int32_t kroYnManagerUtilSystemMessage();
// Does nothing, since the coprocessor has no screen.
int32_t kroYnManagerUtilSystemMessageWithUserId();
