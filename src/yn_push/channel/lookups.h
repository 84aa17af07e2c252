// The two lookups before each connection: the address of the push service, and the server there
// that this console has to use.
//
// Each lookup is an HTTP request with `user`'s access token. It blocks until the answer has arrived
// or `handle` is cancelled. To protect the token, a lookup fails if the address isn't an HTTPS one.
// If the service refuses the request, the result is KRO_YN_SERVER_ERROR_*. After a failure,
// `result` is unchanged.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/handle.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/util/ids.h"

namespace kro::yn::push {

class ServiceBaseUrl : public Object {
 public:
  // Asks the host that device.conf names as "base_url_host" for the base address of `service`.
  // Returns KRO_YN_PUSH_ERROR_NO_BASE_URL if device.conf has no such host or the answer has no
  // "url".
  static int32_t GetServiceBaseUrl(Handle* handle, const char* service, const KroYnOnlineId& user,
                                   ServiceBaseUrl* result);

  // Returns the address, or null before it is known.
  const char* GetStr() const { return url_.get(); }
  int32_t SetServiceBaseUrlStr(const char* url);
  void Clear() { url_.reset(); }

 private:
  Buffer url_;
};

class ServerAddr : public Object {
 public:
  // Asks the service at `base_url` which server to connect to. `retry_seconds` gets the time to
  // wait before the next attempt: the interval in the answer, or 0 if the answer has none. If no
  // answer arrives, `retry_seconds` is unchanged.
  static int32_t GetServerAddr(Handle* handle, const char* base_url, const KroYnOnlineId& user,
                               ServerAddr* result, uint32_t* retry_seconds);

  // Returns the server's host name, or null before it is known.
  const char* GetStr() const { return fqdn_.get(); }

 private:
  Buffer fqdn_;
};

}  // namespace kro::yn::push
