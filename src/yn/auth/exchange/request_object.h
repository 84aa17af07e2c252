// What lies behind both kinds of request, and the one exchange that every operation makes.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/mutex.h"
#include "base/scope_exit.h"
#include "yn/auth/exchange/answer.h"
#include "yn/auth/exchange/message.h"
#include "yn/auth/request.h"

namespace kro::yn::auth {

class Request {
 public:
  struct Timeouts {
    int32_t resolve_retries;
    uint32_t resolve;
    uint32_t connect;
    uint32_t send;
    uint32_t receive;
  };

  explicit Request(const KroYnAuthTokenConfig& config) : config_(config) {}

  void SetTimeouts(const Timeouts& timeouts) EXCLUDES(lock_);
  int32_t Abort() EXCLUDES(lock_);
  // Gives up a use: the owner's, or the operation's. The last frees the request.
  void Release();

  // Sends `message`, and returns what `read(Answer&)` makes of the answer. The request may be gone
  // afterwards.
  int32_t Perform(const Message& message, KroYnAuthTokenServerError* server_error, auto read) {
    if (started_.exchange(true)) return KRO_YN_ERROR_INVALID_ARGUMENT;
    ++uses_;
    base::ScopeExit end([this] {
      Close();
      Release();
    });
    Answer answer;
    int32_t result = Send(message, answer);
    if (result >= 0) {
      result = read(answer);
      if (server_error != nullptr) *server_error = answer.error;
    }
    return aborted_ ? KRO_YN_AUTH_ERROR_ABORTED : result;
  }

 private:
  int32_t Send(const Message& message, Answer& answer);
  // Returns the HTTP request.
  int32_t Open(int32_t method, const char* url, size_t body_size) EXCLUDES(lock_);
  void Close() EXCLUDES(lock_);

  const KroYnAuthTokenConfig config_;
  std::atomic<int32_t> uses_ = 1;
  std::atomic<bool> started_ = false;
  int32_t connection_ = 0;  // the operation's own

  // An abort is either seen when the HTTP request is entered here, or finds it here.
  base::Mutex lock_;
  std::atomic<bool> aborted_ = false;
  int32_t http_request_ GUARDED_BY(lock_) = 0;
  Timeouts timeouts_ GUARDED_BY(lock_) = {};
};

}  // namespace kro::yn::auth

struct KroYnAuthTokenRequest : kro::yn::auth::Request {
  using Request::Request;
};

struct KroYnAuthCoreRequest : kro::yn::auth::Request {
  using Request::Request;
};
