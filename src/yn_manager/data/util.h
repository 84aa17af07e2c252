// An account's id as JID text, and the scopes that the manager asks the servers for.
#pragma once

#include <cstdint>

#include "yn/ynext/util/ids.h"

// "Alice@ab.gb.yn.DOMAIN/kx9". KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT, with nothing written, for
// what does not convert or does not fit.
int32_t kroYnManagerUtilConvertYnIdToJid(const KroYnId* id, char* buffer, uint32_t size);
int32_t kroYnManagerUtilConvertJidToYnId(const char* jid, KroYnId* id);

// Both fill the buffer with as much of the list as fits, then zeros. The first is what the main
// system may do, the second what the coprocessor may.
constexpr uint32_t KRO_YN_MANAGER_SCOPE_LIST_SIZE = 1025;
int32_t kroYnManagerUtilGetHulScopeList(char* buffer, uint32_t size);
int32_t kroYnManagerUtilGetHulRyxScopeList(char* buffer, uint32_t size);

// The coprocessor has no screen: both do nothing.
int32_t kroYnManagerUtilSystemMessage();
int32_t kroYnManagerUtilSystemMessageWithUserId();
