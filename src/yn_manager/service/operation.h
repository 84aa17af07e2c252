// What the Begin and End functions of operations.h and login_requests.h have in common.
#pragma once

#include <algorithm>
#include <cstdint>
#include <cstring>

#include "base/text.h"
#include "yn_manager/requests/core.h"
#include "yn_manager/service/users/login_service.h"

namespace KroYnManager {

// The user and the request that a worker's command is for.
struct Job {
  LoginSvc& login;
  int32_t user_id;
  int32_t request_id;
};

// One operation on one request.
struct Operation {
  // Finds the user whom the operation is for, and checks that they pass the gate. A Begin calls
  // this first, and then queues a command or answers at once.
  UserCall FindUser(const auto& key, Gate gate) const {
    return UserCall(login, key, gate, LoginSvc::kAlways);
  }

  // Has a worker call `run(job)`. The caller's arguments are gone by then, so `run` captures
  // copies.
  int32_t Queue(int32_t user_id, const CommandType& type, auto run) const {
    return login.Queue({request_id, user_id, callback}, type,
                       [run, job = Job{login, user_id, request_id}] { return run(job); });
  }

  // Ends a Begin that has found the answer in the cache. `stored` is the result of storing the
  // answer in the request.
  int32_t AnswerAtOnce(int32_t stored) const {
    if (stored >= 0) callback(request_id, 0);
    return std::min(stored, 0);
  }
  // Ends a Begin that has answered at once without looking for a user. No lock is held in that
  // case, so it also delivers the queued state events.
  int32_t AnswerForNobody(int32_t stored) const { return login.Delivered(AnswerAtOnce(stored)); }

  // Does everything that an End has to do: `getter` reads the outcome and, if the operation
  // succeeded, the outputs.
  int32_t End(int32_t* outcome, auto getter, auto... outputs) const {
    const int32_t result = getter(request_id, outcome, outputs...);
    if (result < 0) *outcome = result;
    return *outcome < 0 ? result : login.Delivered(result);
  }

  LoginSvc& login;
  int32_t request_id;
  RequestCallback callback = {};  // only a Begin needs it
};

// Attaches a result with `items` to the request, as if an exchange had got them.
template <typename Result, typename... Items>
int32_t AttachResult(int32_t request_id, const Items&... items) {
  std::unique_ptr<Result> result = NewResult<Result>();
  if (result == nullptr) return KRO_YN_MANAGER_ERROR_OUT_OF_MEMORY;
  ((result->template Get<Items>() = items), ...);
  return _kroYnManagerRequestSetResult(request_id, 0, std::move(result));
}

// A command's copy of a caller's text, truncated to `kLimit` characters.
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

// Sent in place of a user's single-sign-on token, which the coprocessor doesn't have
// (user_data_store.h). Only a login request can have a real one.
inline constexpr KroYnSsoToken kNoSsoToken = {};

}  // namespace KroYnManager
