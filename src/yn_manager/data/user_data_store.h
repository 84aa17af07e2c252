// The two files that the main system keeps in HOME/yn/ of a user who has signed in. This process
// only reads them.
//
//   account.dat, 224 bytes                  token.dat, 368 bytes
//     0  version, uint32: 1                   0  version, uint32: 1
//     8  KroYnFixedAccountInfo                8  KroYnManagerYnEnv
//   128  KroYnLanguageCode                   32  KroYnAccessToken: the refresh token
//   192  digest of the first 184 bytes      336  digest of the first 328 bytes
//
// The digest is HMAC-MD5 under "account_file_key" of device.conf, in 32 upper-case hexadecimal
// digits. The bytes in between mean nothing.
//
// The main system's third file, "auth.dat", is out of the coprocessor's reach. So nothing that
// belongs there can be kept: no single-sign-on token, no new account, no server's complaint.
#pragma once

#include <cstdint>

#include "yn/auth/account_info.h"
#include "yn/auth/tokens.h"
#include "yn_manager/data/records.h"

namespace KroYnManager {

// The name under which the manager holds the disk.
inline constexpr char kDiskModule[] = "YnManager";

class UserDataStore {
 public:
  // Returns 0 or the user service's code.
  int32_t Init(int32_t user_id);

  // Returns the account id that the user service knows, or 0.
  uint64_t LoadAccountId() const;

  // Reads account.dat, and holds the disk meanwhile. The file is tested for its size, its digest
  // and its version, in this order. The outputs are written only on success, and their texts end
  // with a NUL. The result is "no entry" only if there is no such file, or no key for it: a disk
  // that is not there gives KRO_YN_MANAGER_ERROR_NO_DISK.
  int32_t LoadAccountData(KroYnFixedAccountInfo& info, KroYnLanguageCode& language) const;
  // Reads token.dat, with the tests and the results of LoadAccountData.
  int32_t LoadRefreshTokenData(KroYnAccessToken& token, KroYnManagerYnEnv& environment) const;

  // Does what comes before a write, which is to read token.dat, and then writes nothing: this
  // process only reads the user's files.
  void StoreRefreshTokenData() const;

 private:
  int32_t user_id_ = -1;
  char home_[32] = {};
};

}  // namespace KroYnManager
