// SHA-256 (FIPS 180-4). The message comes in one call (kroSha256Digest) or in pieces: BlockInit,
// then BlockUpdate for each piece, then BlockResult. The functions return 0 or one of the codes
// below.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "system/digest/digest_context.h"

constexpr int32_t KRO_SHA256_ERROR_NULL = base::ErrorCode(0x80480500);
constexpr int32_t KRO_SHA256_ERROR_DAMAGED_CONTEXT = base::ErrorCode(0x80480501);

using KroSha256Context = KroDigestContext<8>;
static_assert(sizeof(KroSha256Context) == 144, "stored contexts have this size");

int32_t kroSha256Digest(const void* data, uint32_t size, uint8_t digest[32]);

int32_t kroSha256BlockInit(KroSha256Context* context);
int32_t kroSha256BlockUpdate(KroSha256Context* context, const void* data, uint32_t size);
// Stores the digest of all pieces so far. More pieces may follow.
int32_t kroSha256BlockResult(KroSha256Context* context, uint8_t digest[32]);
