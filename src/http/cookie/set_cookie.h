// Reads the value of "Set-Cookie", as it came from a server.
#pragma once

#include <memory_resource>
#include <optional>
#include <string>
#include <string_view>

#include "http/cookie/cookie.h"

namespace http {

// The cookie that `value` sets in the answer to a request for `path` on `host`. None when it sets
// none, or one for a domain that is too wide or not the host's. The cookie looks into `value`,
// `path` and `domain`, which receives its domain. Throws std::bad_alloc.
std::optional<Cookie> parseCookie(std::string_view value, std::string_view host,
                                  std::string_view path, std::pmr::string& domain);

}  // namespace http
