// The cookies of a context, by domain, within four limits.
//
// Safe on every thread: each call holds the jar's lock from start to end, and what it hands out are
// copies. Throws std::bad_alloc when memory ends, and is then as it was. Results:
// http/http_error.h.
#pragma once

#include <cstdint>
#include <list>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>

#include "base/mutex.h"
#include "http/cookie/cookie.h"
#include "http/cookie/cookie_types.h"

namespace http {

struct CookieLimits {
  uint32_t total_size = 81920;
  uint32_t cookie_size = 4096;  // of name and value together
  uint32_t number = 3000;
  uint32_t per_domain = 50;  // 0: responses set no cookies

  // Whether a cookie is small enough, and can stand in a header line.
  bool Admit(const Cookie& cookie) const;
};

class CookieJar {
 public:
  // Whatever the limits say, the jar never grows beyond `most_size`: the oldest cookies go first,
  // of the domains that are unused longest.
  explicit CookieJar(std::pmr::memory_resource* memory, size_t most_size = SIZE_MAX)
      : memory_(memory), most_size_(most_size), domains_(memory) {}

  CookieLimits limits() const;
  // Empties the jar, so that nothing in it is beyond the new limit.
  void SetLimit(uint32_t CookieLimits::*limit, uint32_t value);

  // Stores a cookie that has a domain and a path, in place of its older self. Room is made by
  // dropping the domains that are unused longest, and within a domain its cookies without a future
  // and then its oldest. A cookie that the limits leave no room for is dropped.
  void Insert(const Cookie& cookie);

  // The value of "Cookie" for a request, longer paths first. False when no cookie goes there.
  bool CreateHeader(bool tls, std::string_view host, std::string_view path, std::pmr::string& out);

  void Flush();
  KroHttpCookieStats stats() const;
  // On standard output, for debugging.
  void Dump() const;

  // The cookies that have an expiry still to come, in the format of cookie_export.cc: as many as
  // `buffer` has room for. Without a buffer only `size` is told.
  int32_t Export(std::span<uint8_t> buffer, size_t& size) const;
  // In place of all that the jar held. Takes nothing from damaged data, and as much as there is
  // memory for.
  void Import(std::span<const uint8_t> data);

 private:
  using Cookies = std::pmr::list<StoredCookie>;
  struct Domain {
    std::pmr::string name;
    Cookies cookies;  // the oldest comes first
  };

  bool HasRoom(size_t size) const REQUIRES(mutex_);
  void EvictDomains() REQUIRES(mutex_);
  void RemoveOldest() REQUIRES(mutex_);
  void MakeRoomIn(Cookies& cookies, const Cookie& added) REQUIRES(mutex_);
  Cookies::iterator Remove(Cookies& cookies, Cookies::iterator cookie) REQUIRES(mutex_);
  void Clear() REQUIRES(mutex_);

  std::pmr::memory_resource* const memory_;
  const size_t most_size_;
  mutable base::Mutex mutex_;
  CookieLimits limits_ GUARDED_BY(mutex_);
  std::pmr::list<Domain> domains_ GUARDED_BY(mutex_);  // the one used last comes last
  size_t total_size_ GUARDED_BY(mutex_) = 0;
  size_t peak_total_size_ GUARDED_BY(mutex_) = 0;
  size_t number_ GUARDED_BY(mutex_) = 0;
  size_t peak_number_ GUARDED_BY(mutex_) = 0;
  size_t removed_ GUARDED_BY(mutex_) = 0;
};

}  // namespace http
