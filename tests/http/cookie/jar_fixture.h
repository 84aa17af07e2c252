// The fixture of the cookie jar's tests: a jar in memory that counts what is in use.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "http/cookie/cookie_jar.h"
#include "http/cookie/set_cookie.h"
#include "support/device.h"
#include "support/limited_memory.h"

// Stores a cookie as if `host` had sent it in a "Set-Cookie" line.
inline void Set(http::CookieJar& jar, std::string_view value,
                std::string_view host = "example.com") {
  std::pmr::string domain(std::pmr::new_delete_resource());
  const auto cookie = http::parseCookie(value, host, "/", domain);
  ASSERT_TRUE(cookie) << value;
  jar.Insert(*cookie);
}

// Returns the value of the "Cookie" line for a request, which is empty if there are no cookies for
// it.
inline std::string Get(http::CookieJar& jar, std::string_view host = "example.com",
                       std::string_view path = "/", bool tls = false) {
  std::pmr::string header(std::pmr::new_delete_resource());
  return jar.CreateHeader(tls, host, path, header) ? std::string(header) : "";
}

class JarTest : public DeviceTest {
 protected:
  LimitedMemory memory_;
  http::CookieJar jar_{&memory_};
};
