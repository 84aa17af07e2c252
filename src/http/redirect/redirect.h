// Which responses are redirects, and where they lead. Results: http/http_error.h.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>

#include "http/header/request_header.h"

namespace http {

constexpr int32_t kMovedPermanently = 301;

// 300 to 303 and 307. All others, 308 too, are the caller's.
bool IsRedirect(int32_t status);

// The method that the redirect itself asks for: GET after a 303, unless it was HEAD.
KroHttpMethods MethodAfter(int32_t status, KroHttpMethods method);

// Not when it is empty or has control characters, which would reach the next request's first line.
bool IsLocation(std::string_view text);

// Where a request goes next.
struct RedirectTarget {
  explicit RedirectTarget(std::pmr::memory_resource* memory)
      : host(memory), path(memory), query(memory), fragment(memory) {}

  bool tls = false;
  std::pmr::string host;
  uint16_t port = 0;
  std::pmr::string path;  // begins with "/", and has no dot segments
  std::pmr::string query;
  std::pmr::string fragment;

  bool same_origin = false;      // scheme, host and port stay
  bool same_connection = false;  // not when the location names "https", whichever the host
};

// Where `location` leads from the request `from`; relative ones as in RFC 3986, section 5.2.
// Blanks become "%20". kUnknownScheme, kBadUri. Throws std::bad_alloc.
int32_t ResolveLocation(const RequestHead& from, std::string_view location, RedirectTarget& target);

// The method with which `from` goes on: a POST leaves TLS only when a 307 insists on it.
KroHttpMethods MethodAtTarget(int32_t status, KroHttpMethods method, const RequestHead& from,
                              const RedirectTarget& target);

}  // namespace http
