#include "yn_manager/data/user_data_store.h"

#include <algorithm>
#include <cstdio>
#include <span>

#include "base/hex.h"
#include "platform/deployment.h"
#include "platform/file.h"
#include "platform/log.h"
#include "system/digest/hmac.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"
#include "system/power_control/disk_hold.h"
#include "yn_manager/data/yn_manager_error.h"

namespace KroYnManager {
namespace {

struct AccountRecord {
  static constexpr char kFileName[] = "account.dat";

  uint32_t version;
  uint8_t padding[4];
  KroYnFixedAccountInfo info;
  KroYnLanguageCode language;
  uint8_t reserved[40];
};
static_assert(sizeof(AccountRecord) == 184);

struct TokenRecord {
  static constexpr char kFileName[] = "token.dat";

  uint32_t version;
  uint8_t padding[4];
  KroYnManagerYnEnv environment;
  KroYnAccessToken token;
  uint8_t reserved[32];
};
static_assert(sizeof(TokenRecord) == 328);

template <typename Record>
struct File {
  Record record;
  uint8_t reserved[8];
  uint8_t digest[32];
};

int32_t ReadWhole(const char* home, const char* name, void* file, int64_t size) {
  char path[128];
  snprintf(path, sizeof(path), "%s/yn/%s", home, name);
  const DiskHold disk(kDiskModule);
  if (!disk.held()) return KRO_YN_MANAGER_ERROR_NO_DISK;
  struct stat status;
  if (const int32_t result = kroKernelStat(path, &status); result < 0) {
    return kroKernelStat(home, &status) < 0 ? KRO_YN_MANAGER_ERROR_NO_DISK : result;
  }
  if (status.st_size != size) return KRO_YN_MANAGER_ERROR_FILE_SIZE;
  const int32_t descriptor = kroKernelOpen(path, platform::kReadOnlyFile, 0);
  if (descriptor < 0) return descriptor;
  const int64_t count = kroKernelRead(descriptor, file, size);
  kroKernelClose(descriptor);
  if (count < 0) return count;
  return count == size ? 0 : KRO_YN_MANAGER_ERROR_FILE_SIZE;
}

int32_t CheckDigest(const void* record, uint32_t size, std::span<const uint8_t> stored) {
  uint8_t key[16];
  if (!platform::DeployedKey("account_file_key", key)) return kroKernelError(platform::kNoEntry);
  uint8_t digest[16];
  kroHmacMd5Digest(key, sizeof(key), record, size, digest);
  uint8_t digits[32];
  base::ByteWriter out(digits);
  base::WriteHex(out, digest, base::HexCase::kUpper);
  return std::ranges::equal(digits, stored) ? 0 : KRO_YN_MANAGER_ERROR_FILE_DIGEST;
}

template <typename Record>
int32_t Read(const char* home, File<Record>& file) {
  int32_t result = ReadWhole(home, Record::kFileName, &file, sizeof(file));
  if (result >= 0) result = CheckDigest(&file.record, sizeof(Record), file.digest);
  if (result >= 0 && file.record.version != 1) result = KRO_YN_MANAGER_ERROR_FILE_VERSION;
  if (result < 0)
    platform::Log("[YnManager] %s/yn/%s is not read (0x%x)\n", home, Record::kFileName, result);
  return result;
}

void Terminate(std::span<char> text) { text.back() = '\0'; }

}  // namespace

int32_t UserDataStore::Init(int32_t user_id) {
  user_id_ = user_id;
  return kroUserServiceGetHomeDirectory(user_id, home_, sizeof(home_));
}

uint64_t UserDataStore::LoadAccountId() const {
  uint64_t account_id = 0;
  return kroUserServiceGetYnAccountId(user_id_, &account_id) < 0 ? 0 : account_id;
}

int32_t UserDataStore::LoadAccountData(KroYnFixedAccountInfo& info,
                                       KroYnLanguageCode& language) const {
  File<AccountRecord> file;
  if (const int32_t result = Read(home_, file); result < 0) return result;
  info = file.record.info;
  language = file.record.language;
  info.yn_id.handle.term = '\0';
  Terminate(info.m_account_id.text);
  Terminate(info.country.text);
  Terminate(language.text);
  return 0;
}

int32_t UserDataStore::LoadRefreshTokenData(KroYnAccessToken& token,
                                            KroYnManagerYnEnv& environment) const {
  File<TokenRecord> file;
  if (const int32_t result = Read(home_, file); result < 0) return result;
  token = file.record.token;
  environment = file.record.environment;
  Terminate(token.text);
  Terminate(environment.name);
  return 0;
}

void UserDataStore::StoreRefreshTokenData() const {
  File<TokenRecord> file;
  Read(home_, file);
}

}  // namespace KroYnManager
