// Compares the digests and the HMACs with those of OpenSSL.
#include <gtest/gtest.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <random>
#include <string>
#include <vector>

#include "system/digest/hmac.h"
#include "system/digest/md5.h"
#include "system/digest/sha1.h"
#include "system/digest/sha256.h"
#include "system/digest/sha_transform.h"

namespace {

struct Md5 {
  using Context = KroMd5Context;
  using HmacContext = KroHmacMd5Context;
  static constexpr int32_t kNull = KRO_MD5_ERROR_NULL;
  static constexpr int32_t kDamaged = KRO_MD5_ERROR_DAMAGED_CONTEXT;
  static constexpr auto Digest = kroMd5Digest;
  static constexpr auto Init = kroMd5BlockInit;
  static constexpr auto Update = kroMd5BlockUpdate;
  static constexpr auto Result = kroMd5BlockResult;
  static constexpr auto HmacDigest = kroHmacMd5Digest;
  static constexpr auto HmacInit = kroHmacMd5BlockInit;
  static constexpr auto HmacUpdate = kroHmacMd5BlockUpdate;
  static constexpr auto HmacResult = kroHmacMd5BlockResult;
  static constexpr auto Judge = EVP_md5;
};

struct Sha1 {
  using Context = KroSha1Context;
  using HmacContext = KroHmacSha1Context;
  static constexpr int32_t kNull = KRO_SHA1_ERROR_NULL;
  static constexpr int32_t kDamaged = KRO_SHA1_ERROR_DAMAGED_CONTEXT;
  static constexpr auto Digest = kroSha1Digest;
  static constexpr auto Init = kroSha1BlockInit;
  static constexpr auto Update = kroSha1BlockUpdate;
  static constexpr auto Result = kroSha1BlockResult;
  static constexpr auto HmacDigest = kroHmacSha1Digest;
  static constexpr auto HmacInit = kroHmacSha1BlockInit;
  static constexpr auto HmacUpdate = kroHmacSha1BlockUpdate;
  static constexpr auto HmacResult = kroHmacSha1BlockResult;
  static constexpr auto Judge = EVP_sha1;
};

struct Sha256 {
  using Context = KroSha256Context;
  using HmacContext = KroHmacSha256Context;
  static constexpr int32_t kNull = KRO_SHA256_ERROR_NULL;
  static constexpr int32_t kDamaged = KRO_SHA256_ERROR_DAMAGED_CONTEXT;
  static constexpr auto Digest = kroSha256Digest;
  static constexpr auto Init = kroSha256BlockInit;
  static constexpr auto Update = kroSha256BlockUpdate;
  static constexpr auto Result = kroSha256BlockResult;
  static constexpr auto HmacDigest = kroHmacSha256Digest;
  static constexpr auto HmacInit = kroHmacSha256BlockInit;
  static constexpr auto HmacUpdate = kroHmacSha256BlockUpdate;
  static constexpr auto HmacResult = kroHmacSha256BlockResult;
  static constexpr auto Judge = EVP_sha256;
};

template <typename Algorithm>
class DigestTest : public testing::Test {
 protected:
  using Bytes = std::vector<uint8_t>;
  static constexpr size_t kSize = sizeof(Algorithm::Context::digest);

  std::string RandomText(size_t size) {
    std::string text(size, '\0');
    for (char& c : text) c = static_cast<char>(random_());
    return text;
  }
  size_t RandomSize() { return random_() % 201; }

  static Bytes Expected(const std::string& message) {
    Bytes digest(kSize);
    EVP_Digest(message.data(), message.size(), digest.data(), nullptr, Algorithm::Judge(), nullptr);
    return digest;
  }
  static Bytes ExpectedHmac(const std::string& key, const std::string& message) {
    Bytes digest(kSize);
    HMAC(Algorithm::Judge(), key.data(), static_cast<int>(key.size()),
         reinterpret_cast<const uint8_t*>(message.data()), message.size(), digest.data(), nullptr);
    return digest;
  }

 private:
  std::mt19937 random_;
};

using Algorithms = testing::Types<Md5, Sha1, Sha256>;
TYPED_TEST_SUITE(DigestTest, Algorithms);

TYPED_TEST(DigestTest, AnyPiecesGiveTheDigestOfTheMessageSoFar) {
  std::vector<uint8_t> digest(this->kSize);
  for (int round = 0; round < 50; ++round) {
    typename TypeParam::Context context;
    ASSERT_EQ(TypeParam::Init(&context), 0);
    std::string message;
    for (int piece = 0; piece < 20; ++piece) {
      const std::string data = this->RandomText(this->RandomSize());
      ASSERT_EQ(TypeParam::Update(&context, data.data(), data.size()), 0);
      message += data;
      if (piece % 3 != 0) continue;
      for (int repeat = 0; repeat < 2; ++repeat) {
        ASSERT_EQ(TypeParam::Result(&context, digest.data()), 0);
        ASSERT_EQ(digest, this->Expected(message)) << "after " << message.size() << " bytes";
      }
    }
    ASSERT_EQ(TypeParam::Digest(message.data(), message.size(), digest.data()), 0);
    ASSERT_EQ(digest, this->Expected(message));
  }
}

TYPED_TEST(DigestTest, HmacTakesKeysAndMessagesOfAnySize) {
  std::vector<uint8_t> digest(this->kSize);
  for (size_t key_size = 0; key_size <= 200; ++key_size) {
    const std::string key = this->RandomText(key_size);
    typename TypeParam::HmacContext context;
    ASSERT_EQ(TypeParam::HmacInit(&context, key.data(), key.size()), 0);
    std::string message;
    for (int piece = 0; piece < 3; ++piece) {
      const std::string data = this->RandomText(this->RandomSize());
      ASSERT_EQ(TypeParam::HmacUpdate(&context, data.data(), data.size()), 0);
      message += data;
      ASSERT_EQ(TypeParam::HmacResult(&context, digest.data()), 0);
      ASSERT_EQ(digest, this->ExpectedHmac(key, message)) << "key of " << key_size << " bytes";
    }
    ASSERT_EQ(TypeParam::HmacDigest(key.data(), key.size(), message.data(), message.size(),
                                    digest.data()),
              0);
    ASSERT_EQ(digest, this->ExpectedHmac(key, message));
  }
}

TYPED_TEST(DigestTest, AnotherProcessGoesOnWithAStoredContext) {
  const std::string message = this->RandomText(1000);
  const std::string path = testing::TempDir() + "digest_context." + std::to_string(getpid());
  const pid_t first = fork();
  if (first == 0) {
    typename TypeParam::Context context;
    TypeParam::Init(&context);
    TypeParam::Update(&context, message.data(), 555);
    std::ofstream(path).write(reinterpret_cast<const char*>(&context), sizeof(context));
    _exit(0);
  }
  ASSERT_EQ(waitpid(first, nullptr, 0), first);

  typename TypeParam::Context context;
  std::ifstream(path).read(reinterpret_cast<char*>(&context), sizeof(context));
  unlink(path.c_str());
  ASSERT_EQ(TypeParam::Update(&context, message.data() + 555, message.size() - 555), 0);
  std::vector<uint8_t> digest(this->kSize);
  ASSERT_EQ(TypeParam::Result(&context, digest.data()), 0);
  EXPECT_EQ(digest, this->Expected(message));
}

TYPED_TEST(DigestTest, RefusesNullPointersAndDamagedContexts) {
  uint8_t digest[32];
  typename TypeParam::Context context;
  EXPECT_EQ(TypeParam::Digest(nullptr, 0, digest), TypeParam::kNull);
  EXPECT_EQ(TypeParam::Digest("", 0, nullptr), TypeParam::kNull);
  EXPECT_EQ(TypeParam::Init(nullptr), TypeParam::kNull);
  TypeParam::Init(&context);
  EXPECT_EQ(TypeParam::Update(&context, nullptr, 0), TypeParam::kNull);
  EXPECT_EQ(TypeParam::Update(nullptr, "", 0), TypeParam::kNull);
  EXPECT_EQ(TypeParam::Result(&context, nullptr), TypeParam::kNull);
  EXPECT_EQ(TypeParam::Result(nullptr, digest), TypeParam::kNull);
  context.buffered = 64;
  EXPECT_EQ(TypeParam::Update(&context, "", 0), TypeParam::kDamaged);
  EXPECT_EQ(TypeParam::Result(&context, digest), TypeParam::kDamaged);

  typename TypeParam::HmacContext hmac;
  EXPECT_EQ(TypeParam::HmacDigest(nullptr, 0, "", 0, digest), KRO_HMAC_ERROR_NULL);
  EXPECT_EQ(TypeParam::HmacDigest("", 0, nullptr, 0, digest), KRO_HMAC_ERROR_NULL);
  EXPECT_EQ(TypeParam::HmacDigest("", 0, "", 0, nullptr), KRO_HMAC_ERROR_NULL);
  EXPECT_EQ(TypeParam::HmacInit(&hmac, nullptr, 0), KRO_HMAC_ERROR_NULL);
  EXPECT_EQ(TypeParam::HmacInit(nullptr, "", 0), KRO_HMAC_ERROR_NULL);
  TypeParam::HmacInit(&hmac, "", 0);
  EXPECT_EQ(TypeParam::HmacUpdate(&hmac, nullptr, 0), KRO_HMAC_ERROR_NULL);
  EXPECT_EQ(TypeParam::HmacResult(&hmac, nullptr), KRO_HMAC_ERROR_NULL);
  hmac.inner.buffered = 64;
  EXPECT_EQ(TypeParam::HmacUpdate(&hmac, "", 0), TypeParam::kDamaged);
  EXPECT_EQ(TypeParam::HmacResult(&hmac, digest), TypeParam::kDamaged);
}

// The digests use only the faster implementation. This tests the other one too.
TEST(ShaTransform, PortableFormEqualsTheProcessorsInstructions) {
  const digest::ShaTransforms* hardware = digest::HardwareSha();
  if (hardware == nullptr) GTEST_SKIP() << "this processor has no SHA instructions";
  std::mt19937 random;
  std::vector<uint8_t> blocks(64 * 100);
  for (uint8_t& byte : blocks) byte = static_cast<uint8_t>(random());
  std::vector<uint32_t> expected(8);
  for (uint32_t& word : expected) word = static_cast<uint32_t>(random());
  std::vector<uint32_t> state = expected;
  hardware->sha1(expected.data(), blocks.data(), 100);
  digest::kPortableSha.sha1(state.data(), blocks.data(), 100);
  EXPECT_EQ(state, expected);
  hardware->sha256(expected.data(), blocks.data(), 100);
  digest::kPortableSha.sha256(state.data(), blocks.data(), 100);
  EXPECT_EQ(state, expected);
}

}  // namespace
