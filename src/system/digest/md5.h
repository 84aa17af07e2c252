// MD5 (RFC 1321). The message comes in one call (kroMd5Digest) or in pieces: BlockInit, then
// BlockUpdate for each piece, then BlockResult. The functions return 0 or one of the codes below.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "system/digest/digest_context.h"

constexpr int32_t KRO_MD5_ERROR_NULL = base::ErrorCode(0x80480100);
constexpr int32_t KRO_MD5_ERROR_DAMAGED_CONTEXT = base::ErrorCode(0x80480101);

using KroMd5Context = KroDigestContext<4>;
static_assert(sizeof(KroMd5Context) == 112, "stored contexts have this size");

int32_t kroMd5Digest(const void* data, uint32_t size, uint8_t digest[16]);

int32_t kroMd5BlockInit(KroMd5Context* context);
int32_t kroMd5BlockUpdate(KroMd5Context* context, const void* data, uint32_t size);
// Stores the digest of all pieces so far. More pieces may follow.
int32_t kroMd5BlockResult(KroMd5Context* context, uint8_t digest[16]);
