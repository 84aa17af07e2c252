// HMAC (RFC 2104) with MD5, SHA-1 or SHA-256: a digest that can be computed only by those who know
// the key.
//
// The message comes in one call (kroHmacSha256Digest) or in pieces: BlockInit, then BlockUpdate for
// each piece, then BlockResult. The functions return 0, KRO_HMAC_ERROR_NULL for a null pointer, or
// the code of the digest (KRO_SHA256_ERROR_DAMAGED_CONTEXT, for example) if a context is damaged.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "system/digest/md5.h"
#include "system/digest/sha1.h"
#include "system/digest/sha256.h"

constexpr int32_t KRO_HMAC_ERROR_NULL = base::ErrorCode(0x80481000);

// The state of an HMAC whose message comes in pieces. It may be copied and stored like a
// KroDigestContext. But it holds the key, so whoever can read it can compute HMACs too.
template <typename DigestContext>
struct KroHmacContext {
  DigestContext inner;
  uint8_t key_block[64];  // the key XOR the inner padding ("ipad") of RFC 2104
};
using KroHmacMd5Context = KroHmacContext<KroMd5Context>;
using KroHmacSha1Context = KroHmacContext<KroSha1Context>;
using KroHmacSha256Context = KroHmacContext<KroSha256Context>;

int32_t kroHmacMd5Digest(const void* key, uint32_t key_size, const void* data, uint32_t size,
                         uint8_t digest[16]);
int32_t kroHmacSha1Digest(const void* key, uint32_t key_size, const void* data, uint32_t size,
                          uint8_t digest[20]);
int32_t kroHmacSha256Digest(const void* key, uint32_t key_size, const void* data, uint32_t size,
                            uint8_t digest[32]);

int32_t kroHmacMd5BlockInit(KroHmacMd5Context* context, const void* key, uint32_t key_size);
int32_t kroHmacSha1BlockInit(KroHmacSha1Context* context, const void* key, uint32_t key_size);
int32_t kroHmacSha256BlockInit(KroHmacSha256Context* context, const void* key, uint32_t key_size);

int32_t kroHmacMd5BlockUpdate(KroHmacMd5Context* context, const void* data, uint32_t size);
int32_t kroHmacSha1BlockUpdate(KroHmacSha1Context* context, const void* data, uint32_t size);
int32_t kroHmacSha256BlockUpdate(KroHmacSha256Context* context, const void* data, uint32_t size);

// Stores the HMAC of all pieces so far. More pieces may follow.
int32_t kroHmacMd5BlockResult(KroHmacMd5Context* context, uint8_t digest[16]);
// Stores the HMAC of all pieces so far. More pieces may follow.
int32_t kroHmacSha1BlockResult(KroHmacSha1Context* context, uint8_t digest[20]);
// Stores the HMAC of all pieces so far. More pieces may follow.
int32_t kroHmacSha256BlockResult(KroHmacSha256Context* context, uint8_t digest[32]);
