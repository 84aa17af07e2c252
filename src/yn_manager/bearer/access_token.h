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

  // From the account manager, whose codes these are. It may have to ask the service; `handle` ends
  // the wait.
  static int32_t GetAccessToken(Handle* handle, const YnOnlineId& user, YnAccessToken* token);

  const KroYnAccessToken& Get() const { return token_; }
  bool IsEmpty() const;
  void Clear() { token_ = {}; }

 private:
  KroYnAccessToken token_ = {};
};

}  // namespace kro::yn
