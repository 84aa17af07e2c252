// A user's access token, fetched for one request. It wraps the account manager's class of that name
// (yn_manager/bearer/access_token.h).
#pragma once

#include <cstdint>

#include "yn_manager/bearer/yn_http.h"

namespace kro::yn::push {

class YnAccessToken {
 public:
  // A buffer of this size holds the authorization header of any token.
  static constexpr uint32_t kHeaderSize = sizeof "Bearer " + sizeof(KroYnAccessToken::text);

  // Gets the token from the account manager, which may have to ask the online service for it.
  // Cancelling `handle` ends the wait.
  static int32_t GetToken(Handle* handle, const KroYnOnlineId* user, YnAccessToken* token) {
    return yn::YnAccessToken::GetAccessToken(handle, *user, &token->token_);
  }

  const char* GetStr() const { return token_.Get().text; }
  // Writes "Bearer " and the token, or returns KRO_YN_EXT_ERROR_BUFFER_TOO_SMALL.
  int32_t CreateAuthorizationHeader(char* buffer, uint32_t size) const {
    return YnHttpTrans::BuildAuthorizationHeader(token_, buffer, size);
  }

 private:
  yn::YnAccessToken token_;
};

}  // namespace kro::yn::push
