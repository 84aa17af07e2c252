// One cookie, and the servers that it may be sent to.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <vector>

#include "http/record_texts.h"
#include "system/rtc/rtc.h"

namespace http {

// Returns the current time, which decides whether a cookie has expired.
KroRtcTick CurrentTick();

// One cookie. Its texts are views into a response's header, an export or a StoredCookie.
struct Cookie {
  OptionalText name;
  OptionalText value;
  OptionalText domain;
  OptionalText path;
  OptionalText first_extra;   // kept from an import for the next export, and not used
  OptionalText second_extra;  // kept from an import for the next export, and not used
  OptionalText ports;         // kept from an import for the next export; two bytes for each port

  KroRtcTick expiry = 0;  // 0 for a cookie that lives as long as the jar
  bool secure = false;    // it is only sent over TLS

  bool IsExpired(KroRtcTick now) const { return expiry != 0 && expiry <= now; }
  // Returns how many bytes all texts and the ports have together.
  size_t Length() const;
  // Returns how much the cookie adds to the total size of the jar: its length, and one more byte
  // for each text.
  size_t Size() const;
};

// A copy of a cookie that owns its texts. Its path has no dot segments.
class StoredCookie {
 public:
  StoredCookie(const Cookie& cookie, std::pmr::memory_resource* memory);
  StoredCookie(const StoredCookie&) = delete;
  StoredCookie& operator=(const StoredCookie&) = delete;

  const Cookie& operator*() const { return cookie_; }
  const Cookie* operator->() const { return &cookie_; }
  // Returns Cookie::Size of the original, including the dot segments of its path.
  size_t size() const { return size_; }

 private:
  Cookie cookie_;
  std::pmr::vector<char> texts_;
  size_t size_;
};

}  // namespace http
