// The rules of redirects: which responses are redirects, and where they lead. Results are in
// http/http_error.h.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <string>
#include <string_view>

#include "http/header/request_header.h"

namespace http {

constexpr int32_t kMovedPermanently = 301;

// Returns whether the library follows responses with that status: 300 to 303 and 307. The caller
// gets all others, including 308.
bool IsRedirect(int32_t status);

// Returns the method that a redirect with that status asks for. After a 303 that is GET, unless the
// request was a HEAD; otherwise the method stays the same.
KroHttpMethods MethodAfter(int32_t status, KroHttpMethods method);

// Returns whether the value of a "Location" line can be followed. It can't if it is empty or has
// control characters, because a line end in it would begin a new line in the next request.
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

  bool same_origin = false;  // scheme, host and port stay the same
  // The request can stay on its connection. It gets a new one if the origin changes, or if the
  // location contains the scheme "https".
  bool same_connection = false;
};

// Finds the target of the request `from` when it is redirected to `location`. A relative location
// is resolved as in RFC 3986, section 5.2. Blanks in it become "%20". Returns kUnknownScheme or
// kBadUri if the location can't be followed. Throws std::bad_alloc.
int32_t ResolveLocation(const RequestHead& from, std::string_view location, RedirectTarget& target);

// Returns the method with which the request `from` is repeated at its target. Usually that is
// `method`. A POST that would go from a server with TLS to one without becomes a GET, so that its
// body isn't sent in the clear; only after a 307 does it stay a POST.
KroHttpMethods MethodAtTarget(int32_t status, KroHttpMethods method, const RequestHead& from,
                              const RedirectTarget& target);

}  // namespace http
