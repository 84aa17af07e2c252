// Holds a copy of a user's access token for one request.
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

  // Gets the token from the account manager, which may have to ask a server. Cancelling `handle`
  // ends the wait. Returns the account manager's codes.
  static int32_t GetAccessToken(Handle* handle, const YnOnlineId& user, YnAccessToken* token);

  const KroYnAccessToken& Get() const { return token_; }
  bool IsEmpty() const;
  void Clear() { token_ = {}; }

 private:
  KroYnAccessToken token_ = {};
};

// Has to be called with the HTTP status of the service's answer to a request that carried an access
// token. If the service has refused the token, this reports it (kroYnManagerHulReportHulToken), so
// that it can be replaced.
void DropTokenIfRefused(const char* token, int32_t http_status);

}  // namespace kro::yn
