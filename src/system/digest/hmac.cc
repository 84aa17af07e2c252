#include "system/digest/hmac.h"

#include <array>
#include <cstring>

namespace {

constexpr uint8_t kInnerPad = 0x36;
constexpr uint8_t kOuterPad = 0x5c;

// The functions of the digest with which an HMAC is computed.
template <typename Context>
struct Description {
  int32_t (*digest)(const void* data, uint32_t size, uint8_t* digest);
  int32_t (*init)(Context* context);
  int32_t (*update)(Context* context, const void* data, uint32_t size);
  int32_t (*result)(Context* context, uint8_t* digest);
};

constexpr Description<KroMd5Context> kMd5 = {kroMd5Digest, kroMd5BlockInit, kroMd5BlockUpdate,
                                             kroMd5BlockResult};
constexpr Description<KroSha1Context> kSha1 = {kroSha1Digest, kroSha1BlockInit, kroSha1BlockUpdate,
                                               kroSha1BlockResult};
constexpr Description<KroSha256Context> kSha256 = {kroSha256Digest, kroSha256BlockInit,
                                                   kroSha256BlockUpdate, kroSha256BlockResult};

template <typename Context>
int32_t BlockInit(const Description<Context>& digest, KroHmacContext<Context>* context,
                  const void* key, uint32_t key_size) {
  if (context == nullptr || key == nullptr) return KRO_HMAC_ERROR_NULL;
  auto& key_block = context->key_block;
  std::memset(key_block, 0, sizeof(key_block));
  if (key_size > sizeof(key_block)) {
    digest.digest(key, key_size, key_block);
  } else {
    std::memcpy(key_block, key, key_size);
  }
  for (uint8_t& byte : key_block) byte ^= kInnerPad;
  digest.init(&context->inner);
  return digest.update(&context->inner, key_block, sizeof(key_block));
}

template <typename Context>
int32_t BlockUpdate(const Description<Context>& digest, KroHmacContext<Context>* context,
                    const void* data, uint32_t size) {
  if (context == nullptr || data == nullptr) return KRO_HMAC_ERROR_NULL;
  return digest.update(&context->inner, data, size);
}

template <typename Context>
int32_t BlockResult(const Description<Context>& digest, KroHmacContext<Context>* context,
                    uint8_t* hmac) {
  if (context == nullptr || hmac == nullptr) return KRO_HMAC_ERROR_NULL;
  uint8_t inner[sizeof(Context::digest)];
  const int32_t result = digest.result(&context->inner, inner);
  if (result != 0) return result;

  auto key_block = std::to_array(context->key_block);
  for (uint8_t& byte : key_block) byte ^= kInnerPad ^ kOuterPad;
  Context outer;
  digest.init(&outer);
  digest.update(&outer, key_block.data(), key_block.size());
  digest.update(&outer, inner, sizeof(inner));
  return digest.result(&outer, hmac);
}

template <typename Context>
int32_t Digest(const Description<Context>& digest, const void* key, uint32_t key_size,
               const void* data, uint32_t size, uint8_t* hmac) {
  if (key == nullptr || data == nullptr || hmac == nullptr) return KRO_HMAC_ERROR_NULL;
  KroHmacContext<Context> context;
  BlockInit(digest, &context, key, key_size);
  BlockUpdate(digest, &context, data, size);
  return BlockResult(digest, &context, hmac);
}

}  // namespace

int32_t kroHmacMd5Digest(const void* key, uint32_t key_size, const void* data, uint32_t size,
                         uint8_t digest[16]) {
  return Digest(kMd5, key, key_size, data, size, digest);
}
int32_t kroHmacSha1Digest(const void* key, uint32_t key_size, const void* data, uint32_t size,
                          uint8_t digest[20]) {
  return Digest(kSha1, key, key_size, data, size, digest);
}
int32_t kroHmacSha256Digest(const void* key, uint32_t key_size, const void* data, uint32_t size,
                            uint8_t digest[32]) {
  return Digest(kSha256, key, key_size, data, size, digest);
}

int32_t kroHmacMd5BlockInit(KroHmacMd5Context* context, const void* key, uint32_t key_size) {
  return BlockInit(kMd5, context, key, key_size);
}
int32_t kroHmacSha1BlockInit(KroHmacSha1Context* context, const void* key, uint32_t key_size) {
  return BlockInit(kSha1, context, key, key_size);
}
int32_t kroHmacSha256BlockInit(KroHmacSha256Context* context, const void* key, uint32_t key_size) {
  return BlockInit(kSha256, context, key, key_size);
}

int32_t kroHmacMd5BlockUpdate(KroHmacMd5Context* context, const void* data, uint32_t size) {
  return BlockUpdate(kMd5, context, data, size);
}
int32_t kroHmacSha1BlockUpdate(KroHmacSha1Context* context, const void* data, uint32_t size) {
  return BlockUpdate(kSha1, context, data, size);
}
int32_t kroHmacSha256BlockUpdate(KroHmacSha256Context* context, const void* data, uint32_t size) {
  return BlockUpdate(kSha256, context, data, size);
}

int32_t kroHmacMd5BlockResult(KroHmacMd5Context* context, uint8_t digest[16]) {
  return BlockResult(kMd5, context, digest);
}
int32_t kroHmacSha1BlockResult(KroHmacSha1Context* context, uint8_t digest[20]) {
  return BlockResult(kSha1, context, digest);
}
int32_t kroHmacSha256BlockResult(KroHmacSha256Context* context, uint8_t digest[32]) {
  return BlockResult(kSha256, context, digest);
}
