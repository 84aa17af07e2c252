// One cookie, and where it may go.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <vector>

#include "http/record_texts.h"
#include "system/rtc/rtc.h"

namespace http {

// The time that cookies go by.
KroRtcTick CurrentTick();

// Its texts lie elsewhere: in a response's header, in an export, in a StoredCookie.
struct Cookie {
  OptionalText name;
  OptionalText value;
  OptionalText domain;
  OptionalText path;
  // These come only from an import, and are kept only for the next export.
  OptionalText first_extra;
  OptionalText second_extra;
  OptionalText ports;  // two bytes each

  KroRtcTick expiry = 0;  // 0: none, the cookie ends with the jar
  bool secure = false;    // only for HTTPS

  bool IsExpired(KroRtcTick now) const { return expiry != 0 && expiry <= now; }
  // Of all texts and the ports together.
  size_t Length() const;
  // What counts against the jar's total: the length, and a NUL for each text.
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
  // Of the cookie as it came.
  size_t size() const { return size_; }

 private:
  Cookie cookie_;
  std::pmr::vector<char> texts_;
  size_t size_;
};

}  // namespace http
