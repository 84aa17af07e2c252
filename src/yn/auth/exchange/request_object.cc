#include "yn/auth/exchange/request_object.h"

#include <cstring>

namespace kro::yn::auth {
namespace {

// The longest time for an exchange, in microseconds. No real answer takes two minutes.
constexpr uint32_t kLongestExchange = 120'000'000;

}  // namespace

void Request::Abort() {
  aborted_ = true;
  exchange_.Abort();
}

void Request::Release() {
  if (--uses_ != 0) return;
  const KroYnAllocator allocator = config_.allocator;
  this->~Request();
  allocator.Free(this);
}

int32_t Request::Send(const Message& message) {
  const Buffer work = AllocateBuffer(&config_.allocator, 2 * message.room);
  if (work == nullptr) return KRO_YN_AUTH_ERROR_NO_WORK_MEMORY;
  char* const url = work.get();
  char* const body = url + message.room;
  int32_t result = message.Write({url, message.room}, {body, message.room});
  if (result < 0) return result;

  const size_t size = strlen(body);
  const int32_t method = size == 0 ? KRO_HTTP_METHOD_GET : KRO_HTTP_METHOD_POST;
  result = exchange_.Open(config_.http_template, method, url, size);
  if (result >= 0) result = Prepare(message);
  return result < 0 ? result : exchange_.Send(size == 0 ? nullptr : body, size);
}

int32_t Request::Prepare(const Message& message) {
  const int32_t id = exchange_.id();
  if (message.own_issuers_only) {
    kroHttpsEnableOptionPrivate(id, KRO_SSL_OPTIONS_DEFAULT | KRO_SSL_OPTION_OWN_ISSUERS_ONLY);
  }
  int32_t result = kroHttpSetAutoRedirect(id, 0);
  const auto set = [&](auto setter, auto value) {
    if (result >= 0 && value != 0) result = setter(id, value);
  };
  set(kroHttpSetHttpsOnly, 1);
  set(kroHttpSetExchangeTimeOut, kLongestExchange);
  set(kroHttpSetResolveRetry, timeouts_.resolve_retries);
  set(kroHttpSetResolveTimeOut, timeouts_.resolve);
  set(kroHttpSetConnectTimeOut, timeouts_.connect);
  set(kroHttpSetSendTimeOut, timeouts_.send);
  set(kroHttpSetRecvTimeOut, timeouts_.receive);

  const auto add = [&](const char* name, const char* value) {
    if (result >= 0) result = kroHttpAddRequestHeader(id, name, value, KRO_HTTP_HEADER_OVERWRITE);
  };
  for (const auto& [name, value] : message.headers) {
    if (value != nullptr) add(name, value);
  }
  if (message.form.size() != 0) add("Content-Type", "application/x-www-form-urlencoded");
  return result;
}

}  // namespace kro::yn::auth
