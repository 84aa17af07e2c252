// A user's access token, for the time of one request.
#pragma once

#include <cstdint>

#include "yn/auth/tokens.h"
#include "yn/ynext/handle/handle.h"
#include "yn_manager/bearer/ids.h"

namespace kro::yn {

class YnAccessToken : public Object {
 public:
  YnAccessToken() = default;
  explicit YnAccessToken(const KroYnAccessToken& token) : token_(token) {}

  // Gets the token from the account manager, which may have to ask the service. `handle` ends the
  // wait. The codes are the account manager's.
  static int32_t GetAccessToken(Handle* handle, const YnOnlineId& user, YnAccessToken* token);

  const KroYnAccessToken& Get() const { return token_; }
  bool IsEmpty() const;
  void Clear() { token_ = {}; }

 private:
  KroYnAccessToken token_ = {};
};

// Takes note of the service's answer to a request with an access token. `answer` is an HTTP status
// or the return code of a push packet. A token that the service has refused isn't used again: the
// next request gets a new one.
void DropTokenIfRefused(const char* token, int32_t answer);

}  // namespace kro::yn
