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

}  // namespace kro::yn
