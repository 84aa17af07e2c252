// A user's access token, for the time of one request.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/handle.h"
#include "yn/ynext/util/ids.h"

namespace kro::yn::push {

class YnAccessToken {
 public:
  static constexpr uint32_t kLongest = 263;
  static constexpr uint32_t kHeaderSize = sizeof "Bearer " + kLongest;

  // From the account manager, which may have to ask the service; `handle` ends the wait.
  static int32_t GetToken(Handle* handle, const KroYnOnlineId* user, YnAccessToken* token);

  const char* GetStr() const { return token_; }
  // "Bearer " and the token. KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL leaves as much as fits, terminated.
  int32_t CreateAuthorizationHeader(char* buffer, uint32_t size) const;

 private:
  char token_[kLongest + 1] = {};
};

}  // namespace kro::yn::push
