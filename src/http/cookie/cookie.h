// One cookie, and where it may go.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <optional>
#include <string_view>
#include <vector>

#include "system/rtc/rtc.h"

namespace http {

// Its texts lie elsewhere: in a response's header, in an export, in a StoredCookie.
struct Cookie {
  using Text = std::optional<std::string_view>;

  Text name;
  Text value;
  Text domain;
  Text path;
  // These come only from an import, and are kept only for the next export.
  Text first_extra;
  Text second_extra;
  Text ports;  // two bytes each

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
  std::pmr::vector<char> texts_;
  Cookie cookie_;
  size_t size_;
};

}  // namespace http
