// The cookie jar: the cookies of a context, by domain, within four limits.
//
// Any thread may call all functions. If there is no memory, they throw std::bad_alloc and change
// nothing. Results are in http/http_error.h.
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
  uint32_t cookie_size = 4096;  // the longest name and value together
  uint32_t number = 3000;
  uint32_t per_domain = 50;  // with 0, cookies that servers send are ignored

  // Returns whether a cookie is small enough, and has no line end in its name or value.
  bool Admit(const Cookie& cookie) const;
};

class CookieJar {
 public:
  // `most_size` is how many bytes of cookies the memory has room for. The jar never has more,
  // whatever the limits say: to make room, it deletes the oldest cookies of the domain that has not
  // been used for the longest time.
  explicit CookieJar(std::pmr::memory_resource* memory, size_t most_size = SIZE_MAX)
      : memory_(memory), most_size_(most_size), domains_(memory) {}

  CookieLimits limits() const;

  // Changes a limit and deletes all cookies, so that none is beyond the new limit.
  void SetLimit(uint32_t CookieLimits::*limit, uint32_t value);

  // Stores a copy of a cookie, which must have a domain and a path. It replaces the cookie with the
  // same name, path and domain.
  //
  // If the jar is full, the ten domains that have not been used for the longest time are deleted
  // with all their cookies; if that isn't enough, the new cookie is not stored. If the cookie's
  // domain is full, cookies of that domain are deleted until there is room: first those that have
  // expired or have no expiry date, then the oldest.
  void Insert(const Cookie& cookie);

  // Writes the value of the "Cookie" line for a request, cookies with longer paths first. Returns
  // false if there are no cookies for it.
  bool CreateHeader(bool tls, std::string_view host, std::string_view path, std::pmr::string& out);

  // Deletes all cookies.
  void Flush();

  KroHttpCookieStats stats() const;

  // Prints the cookies on standard output, without their values. For debugging; nothing in this
  // process calls it.
  void Dump() const;

  // Writes the cookies whose expiry date is still to come, as many as `buffer` has room for, in the
  // format of cookie_export.cc. Sets `size` to the number of bytes. If `buffer` is null, only
  // `size` is set.
  int32_t Export(std::span<uint8_t> buffer, size_t& size) const;

  // Replaces all cookies with those of an export. If the data is damaged, the jar is left empty. If
  // the memory runs out, the jar keeps the cookies that it has read.
  void Import(std::span<const uint8_t> data);

 private:
  using Cookies = std::pmr::list<StoredCookie>;
  struct Domain {
    std::pmr::string name;
    Cookies cookies;  // the oldest comes first
  };

  // Returns whether the limits allow one more cookie of that size.
  bool HasRoom(size_t size) const REQUIRES(mutex_);
  // Deletes the ten domains that have not been used for the longest time.
  void EvictDomains() REQUIRES(mutex_);
  // Deletes the oldest cookie of the domain that has not been used for the longest time.
  void RemoveOldest() REQUIRES(mutex_);
  // Deletes what `added` replaces, and other cookies of its domain if that is full.
  void MakeRoomIn(Cookies& cookies, const Cookie& added) REQUIRES(mutex_);
  // Deletes one cookie and returns the next.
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
