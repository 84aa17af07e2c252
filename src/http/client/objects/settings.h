// The settings of templates, connections and requests. http_settings.h says what the values mean.
#pragma once

#include <cstdint>
#include <memory>
#include <memory_resource>
#include <new>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "http/client/http_settings.h"
#include "http/header/header_list.h"
#include "http/http_error.h"
#include "http/transport/transport.h"

namespace http {

constexpr size_t kLongestHost = 255;

// Turns the result kNoMemory of the functions in http/header/ into std::bad_alloc, for code that
// reports a lack of memory that way.
inline void ThrowIfNoMemory(int32_t result) {
  if (result == kNoMemory) throw std::bad_alloc();
}

template <typename Function>
struct Callback {
  Function function = nullptr;
  void* argument = nullptr;
};

// The settings that need no memory of their own.
struct Options {
  bool http_1_0 = false;
  bool keep_alive = false;
  bool proxy_from_system = false;
  bool auto_redirect = true;
  bool redirect_cache = true;
  bool cookies = true;
  bool auth = true;  // for servers; a proxy's challenge is always answered
  bool accept_gzip = false;
  bool accept_http_0_9 = false;
  bool chunked = false;
  bool https_only = false;
  uint32_t exchange_timeout = 0;
  int32_t header_size_limit = 5000;
  int32_t receive_block_size = 1500;
  TransportOptions transport;

  uint32_t tls_options = KRO_SSL_OPTIONS_DEFAULT;
  int32_t tls_version = 0;
  Callback<KroSslVerifyCallback> on_verify;

  Callback<KroHttpAuthInfoCallback> on_challenge;
  Callback<KroHttpRedirectCallback> on_redirect;
  Callback<KroHttpCookieSendCallback> on_cookies_out;
  Callback<KroHttpCookieRecvCallback> on_cookie_in;

  std::weak_ptr<EpollHandle> epoll;
  void* epoll_argument = nullptr;

  int32_t epoll_id = -1;       // only stored, for kroHttpGetEpollId
  int32_t icm_option = 0;      // only stored, for kroHttpGetIcmOption
  uint8_t interface_mode = 0;  // only stored, for kroHttpGetIfMode
};

// A proxy, or none. When one is assigned to another, `host` keeps using the memory that it was
// created with.
struct Proxy {
  explicit Proxy(std::pmr::memory_resource* memory) : host(memory) {}
  Proxy(const Proxy&) = delete;
  Proxy& operator=(const Proxy&) = default;

  // Returns whether requests take the same route with both proxies. If both are disabled, their
  // hosts and ports don't matter.
  bool operator==(const Proxy& other) const {
    return enabled == other.enabled && (!enabled || (host == other.host && port == other.port));
  }

  bool enabled = false;
  std::pmr::string host;
  uint16_t port = 0;
};

struct KroHttpSettings : Options {
  explicit KroHttpSettings(std::pmr::memory_resource* memory)
      : proxy(memory), username(memory), password(memory), headers(memory) {}

  // Throws std::bad_alloc.
  void CopyFrom(const KroHttpSettings& other);
  // Sets the credentials that a URL contains. If it has neither a name nor a password, the old ones
  // stay. If it has only one of the two, the old ones are deleted.
  void SetCredentials(std::string_view url_username, std::string_view url_password);

  Proxy proxy;
  // The credentials of the URL. They are only for the server that the request was made for, never
  // for one that a redirect leads to.
  std::pmr::string username;
  std::pmr::string password;  // belongs to `username`
  HeaderList headers;
};

// The settings of a template or a connection, which any thread may read or change.
class SharedSettings {
 public:
  explicit SharedSettings(std::pmr::memory_resource* memory) : settings_(memory) {}

  // Runs `use(settings)` under the lock and returns its result. The only other lock that `use` may
  // take is that of the context's memory.
  auto With(auto use) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    return use(settings_);
  }

 private:
  base::Mutex lock_;
  KroHttpSettings settings_ GUARDED_BY(lock_);
};

struct Template {
  explicit Template(std::pmr::memory_resource* memory) : settings(memory) {}

  int32_t id = 0;
  SharedSettings settings;
};

}  // namespace http
