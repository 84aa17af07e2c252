// HMAC (RFC 2104) by MD5, SHA-1 and SHA-256, in one call or piece by piece. 0 for success; pieces
// added to a damaged context get the code of its digest.
#pragma once

#include <cstdint>

#include "base/result.h"
#include "system/digest/md5.h"
#include "system/digest/sha1.h"
#include "system/digest/sha256.h"

constexpr int32_t KRO_HMAC_ERROR_NULL = base::ErrorCode(0x80481000);

// As plain a record as the digest's own. It holds the key: whoever reads it can sign.
template <typename DigestContext>
struct KroHmacContext {
  DigestContext inner;
  uint8_t key_block[64];  // the key, combined with the inner pad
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

// The HMAC of the message so far, which may go on afterwards.
int32_t kroHmacMd5BlockResult(KroHmacMd5Context* context, uint8_t digest[16]);
int32_t kroHmacSha1BlockResult(KroHmacSha1Context* context, uint8_t digest[20]);
int32_t kroHmacSha256BlockResult(KroHmacSha256Context* context, uint8_t digest[32]);
