// A jar that is filled as a server would, in memory that tells what is left behind.
#pragma once

#include <gtest/gtest.h>

#include <string>

#include "http/cookie/cookie_jar.h"
#include "http/cookie/set_cookie.h"
#include "support/device.h"
#include "support/limited_memory.h"

inline void Set(http::CookieJar& jar, std::string_view value,
                std::string_view host = "example.com") {
  std::pmr::string domain(std::pmr::new_delete_resource());
  const auto cookie = http::parseCookie(value, host, "/", domain);
  ASSERT_TRUE(cookie) << value;
  jar.Insert(*cookie);
}

// Empty when no cookie goes there.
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
