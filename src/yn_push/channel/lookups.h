// The two questions that come before each connection: at which address the push service is, and
// which of its servers this console is to use.
//
// Each is an HTTP request with `user`'s access token. It blocks until the answer is there or
// `handle` is cancelled. Because of the token it goes over HTTPS alone, whatever address the
// service names. A refused request returns KRO_YN_SERVER_ERROR_*. After a failure `result` is as it
// was.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/handle.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/util/ids.h"

namespace kro::yn::push {

class ServiceBaseUrl : public Object {
 public:
  // Asks the host that device.conf names as "base_url_host" for the base address of `service`.
  // Returns KRO_YN_PUSH_ERROR_NO_BASE_URL if device.conf names none, or the answer has no "url".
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
  // Asks the service at `base_url` which server to connect to. `retry_seconds` says how long to
  // wait before the next attempt: what the answer asks for, 0 if it asks for nothing, or 60 if
  // there was no answer. It stays as it was if the request could not be sent.
  static int32_t GetServerAddr(Handle* handle, const char* base_url, const KroYnOnlineId& user,
                               ServerAddr* result, uint32_t* retry_seconds);

  // Returns the server's host name, or null before it is known.
  const char* GetStr() const { return fqdn_.get(); }

 private:
  Buffer fqdn_;
};

}  // namespace kro::yn::push
