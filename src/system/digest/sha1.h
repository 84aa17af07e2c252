// SHA-1 (FIPS 180-4). The message comes in one call (kroSha1Digest) or in pieces: BlockInit, then
// BlockUpdate for each piece, then BlockResult. The functions return 0 or one of the codes below.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "system/digest/digest_context.h"

constexpr int32_t KRO_SHA1_ERROR_NULL = base::ErrorCode(0x80480300);
constexpr int32_t KRO_SHA1_ERROR_DAMAGED_CONTEXT = base::ErrorCode(0x80480301);

using KroSha1Context = KroDigestContext<5>;
static_assert(sizeof(KroSha1Context) == 120, "stored contexts have this size");

int32_t kroSha1Digest(const void* data, uint32_t size, uint8_t digest[20]);

int32_t kroSha1BlockInit(KroSha1Context* context);
int32_t kroSha1BlockUpdate(KroSha1Context* context, const void* data, uint32_t size);
// Stores the digest of all pieces so far. More pieces may follow.
int32_t kroSha1BlockResult(KroSha1Context* context, uint8_t digest[20]);
