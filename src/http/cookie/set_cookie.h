// Reads the "Set-Cookie" line with which a server sets a cookie.
#pragma once

#include <memory_resource>
#include <optional>
#include <string>
#include <string_view>

#include "http/cookie/cookie.h"

namespace http {

// Returns the cookie that a "Set-Cookie" line with that value sets, in the answer to a request for
// `path` on `host`. Returns nothing if the value has no cookie, or if the host may not set cookies
// for the domain that the value names.
//
// The cookie's domain is written to `domain`. The cookie's texts are views into `value`, `path` and
// `domain`. Throws std::bad_alloc.
std::optional<Cookie> parseCookie(std::string_view value, std::string_view host,
                                  std::string_view path, std::pmr::string& domain);

}  // namespace http
