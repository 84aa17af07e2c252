// What the Begin and End functions of operations.h and login_requests.h have in common.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "base/text.h"
#include "yn_manager/requests/core.h"
#include "yn_manager/service/users/login_service.h"

namespace KroYnManager {

// One operation on one request.
struct Operation {
  // The frame of a Begin. `work` queues a command or answers at once.
  int32_t Begin(const auto& user_key, Gate gate, auto work) const {
    return login.WithUser(user_key, gate, work, LoginSvc::kAlways);
  }

  // `run(request_id)` is called on a worker, after the caller's arguments have gone: it captures
  // copies.
  int32_t Queue(int32_t user_id, const CommandType& type, auto run) const {
    return login.Queue({request_id, user_id, callback}, type,
                       [run, id = request_id] { return run(id); });
  }

  // The cache had the answer, and `stored` is how putting it into the request went.
  int32_t AnswerAtOnce(int32_t stored) const {
    if (stored >= 0) callback(request_id, 0);
    return std::min(stored, 0);
  }

  // The frame of an End: `getter` reads the outcome, and the outputs if that is a success.
  int32_t End(int32_t* outcome, auto getter, auto... outputs) const {
    const int32_t result = getter(request_id, outcome, outputs...);
    if (result < 0) *outcome = result;
    login.Delivered(*outcome, LoginSvc::kOnSuccess);
    return result;
  }

  LoginSvc& login;
  int32_t request_id;
  RequestCallback callback = {};  // only a Begin needs it
};

// Gives the request a result with these items, as if an exchange had brought them.
template <typename Result, typename... Items>
int32_t AttachResult(int32_t request_id, const Items&... items) {
  std::unique_ptr<Result> result = NewResult<Result>();
  if (result == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  ((result->template Get<Items>() = items), ...);
  return _kroYnManagerRequestSetResult(request_id, 0, std::move(result));
}

// A command's copy of a caller's text, cut to `kLimit` characters.
template <size_t kLimit>
class Text {
 public:
  explicit Text(const char* text) : given_(text != nullptr) {
    base::CopyTerminated(text_, {text, given_ ? strnlen(text, kLimit) : 0});
  }

  const char* or_empty() const { return text_; }
  const char* or_null() const { return given_ ? text_ : nullptr; }

 private:
  bool given_;
  char text_[kLimit + 1];
};
using UriText = Text<2048>;
using ScopeText = Text<1024>;

// No user has one here (user_data_store.h); only a login request can.
inline constexpr KroYnSsoToken kNoSsoToken = {};

}  // namespace KroYnManager
