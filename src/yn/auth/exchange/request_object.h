// The object that implements a request of the token client or of the account client. It makes the
// single HTTP exchange of an operation.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/scope_exit.h"
#include "http/client/exchange.h"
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

  // Sets the time limits. It has to be called before the operation.
  void SetTimeouts(const Timeouts& timeouts) { timeouts_ = timeouts; }
  void Abort();
  // Ends one use of the request. Its owner uses it, and so does a running operation. The last
  // Release frees the request.
  void Release();

  // Sends `message`, reads the answer with `read(Answer&)`, and returns the result of `read`. When
  // the call returns, the request may already be freed.
  int32_t Perform(const Message& message, KroYnAuthTokenServerError* server_error, auto read) {
    if (started_.exchange(true)) return KRO_YN_ERROR_INVALID_ARGUMENT;
    ++uses_;
    base::ScopeExit end([this] {
      exchange_.Close();
      Release();
    });
    Answer answer(exchange_);
    int32_t result = Send(message);
    if (result >= 0) result = answer.Begin();
    if (result >= 0) {
      result = read(answer);
      if (server_error != nullptr) *server_error = answer.error;
    }
    // A refusal that gives its reason comes from a server that works, but its data may be out of
    // date.
    if (result < 0 && answer.error.has_detail && answer.error.http_status < 500) {
      exchange_.DoubtServer();
    } else {
      exchange_.RateServer(result >= 0);
    }
    return aborted_ ? KRO_YN_AUTH_ERROR_ABORTED : result;
  }

 private:
  int32_t Send(const Message& message);
  // Adds the settings and header lines to the HTTP request, which has just been created.
  int32_t Prepare(const Message& message);

  const KroYnAuthTokenConfig config_;
  Timeouts timeouts_ = {};
  std::atomic<int32_t> uses_ = 1;
  std::atomic<bool> started_ = false;
  std::atomic<bool> aborted_ = false;
  http::Exchange exchange_;
};

}  // namespace kro::yn::auth

struct KroYnAuthTokenRequest : kro::yn::auth::Request {
  using Request::Request;
};

struct KroYnAuthCoreRequest : kro::yn::auth::Request {
  using Request::Request;
};
