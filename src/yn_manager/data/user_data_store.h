// The two files that the main system keeps in HOME/yn/ of a user who has signed in. This process
// only reads them.
//
//   account.dat, 224 bytes                  token.dat, 368 bytes
//     0  version, uint32: 1                   0  version, uint32: 1
//     8  KroYnFixedAccountInfo                8  KroYnManagerYnEnv
//   128  KroYnLanguageCode                   32  KroYnAccessToken: the refresh token
//   192  digest of the first 184 bytes      336  digest of the first 328 bytes
//
// The digest is an HMAC-MD5 with the key "account_file_key" of device.conf, written as 32
// upper-case hexadecimal digits. The bytes that aren't listed have no meaning.
//
// The main system's third file, "auth.dat", is out of the coprocessor's reach. This process
// therefore can't store what belongs there: single-sign-on tokens, new accounts, and errors that
// servers report.
#pragma once

#include <cstdint>

#include "system/user_service/user_service.h"
#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"

namespace KroYnManager {

// The name under which the manager holds the disk.
inline constexpr char kDiskModule[] = "YnManager";

class UserDataStore {
 public:
  // Returns 0 or the user service's error code.
  int32_t Init(int32_t user_id);

  // Returns the account id that the user service knows, or 0.
  uint64_t LoadAccountId() const;

  // Reads account.dat, and keeps the disk on while it does. The file's size, digest and version are
  // checked in this order. The outputs are written only on success, and their texts end with a NUL.
  // The result is "no entry" only if the file or its key is missing. If the disk is missing, it is
  // KRO_YN_MANAGER_ERROR_NO_DISK.
  int32_t LoadAccountData(KroYnFixedAccountInfo& info, KroYnLanguageCode& language) const;
  // Reads token.dat, with the same checks and results as LoadAccountData.
  int32_t LoadRefreshTokenData(KroYnAccessToken& token, KroYnManagerYnEnv& environment) const;

  // Stores nothing, because this process can't write the user's files. It only reads token.dat, and
  // ignores the contents.
  void StoreRefreshTokenData() const;

 private:
  int32_t user_id_ = kNoUser;
  char home_[32] = {};
};

}  // namespace KroYnManager
