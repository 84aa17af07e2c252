// The two questions before each connection: where the push service is, and which of its servers to
// take. Both are requests with `user`'s access token, which block until `handle` is cancelled. They
// go over HTTPS alone, whatever address the service names. A failure leaves `result` as it was.
// Refusals are KRO_YN_SERVER_ERROR_*.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/handle.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/util/ids.h"

namespace kro::yn::push {

class ServiceBaseUrl : public Object {
 public:
  // Asks the "base_url_host" of device.conf; KRO_YN_PUSH_ERROR_NO_BASE_URL without that, and for an
  // answer without "url".
  static int32_t GetServiceBaseUrl(Handle* handle, const char* service, const KroYnOnlineId& user,
                                   ServiceBaseUrl* result);

  // Null when there is none.
  const char* GetStr() const { return url_.get(); }
  int32_t SetServiceBaseUrlStr(const char* url);
  void Clear() { url_.reset(); }

 private:
  Buffer url_;
};

class ServerAddr : public Object {
 public:
  // `retry_seconds` is untouched if the request could not be sent. It is 60 if no status came back,
  // else what the answer asks for, or 0.
  static int32_t GetServerAddr(Handle* handle, const char* base_url, const KroYnOnlineId& user,
                               ServerAddr* result, uint32_t* retry_seconds);

  // The host's name; null when there is none.
  const char* GetStr() const { return fqdn_.get(); }

 private:
  Buffer fqdn_;
};

}  // namespace kro::yn::push
