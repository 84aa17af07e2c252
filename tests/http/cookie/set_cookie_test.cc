/*
 * Checks how one "Set-Cookie" value is taken apart and which domains a cookie may claim. Parse and
 * Expiry turn the parser's result into a text or a number, so that the tests can be tables of
 * inputs and expected results. The two domain functions are also tested alone, since a cookie's
 * domain has to be narrow enough and has to cover the host that sent it.
 */
#include "http/cookie/set_cookie.h"

#include <gtest/gtest.h>

#include <string>

#include "http/cookie/domain.h"
#include "support/device.h"

namespace http {
namespace {

// Returns "name|value|domain|path", with "-" for each missing part, or an empty text if there is no
// cookie.
std::string Parse(std::string_view value, std::string_view host = "www.example.com",
                  std::string_view path = "/dir/page") {
  std::pmr::string domain;
  // The parts are copied into a text of their own while `domain`, which the parser may fill, still
  // exists.
  const auto cookie = parseCookie(value, host, path, domain);
  if (!cookie) return "";
  std::string text(cookie->name.value_or("-"));
  for (const OptionalText& part : {cookie->value, cookie->domain, cookie->path}) {
    text.append("|").append(part.value_or("-"));
  }
  return cookie->secure ? text + "|secure" : text;
}

KroRtcTick Expiry(const std::string& attributes) {
  std::pmr::string domain;
  return parseCookie("a=b; " + attributes, "example.com", "/", domain).value().expiry;
}

TEST(SetCookie, ReadsNameValueAndAttributes) {
  // The first path or domain with a value wins, but a later unusable domain still refuses the
  // cookie. A pair with "=" is preferred to an earlier bare word. "secure=" and "Secure =x" set
  // the flag, "secure=1" does not. Without a path attribute, the request's path is cut after its
  // last slash: "/dir/page" gives "/dir/".
  const std::pair<const char*, const char*> kCases[] = {
      {"a=b", "a|b|.www.example.com|/dir/"},
      {" a \t= b c=d ; x=y; HttpOnly", "a|b c=d|.www.example.com|/dir/"},
      {"a=", "a||.www.example.com|/dir/"},
      {"word", "word|-|.www.example.com|/dir/"},
      {"=b", "-|b|.www.example.com|/dir/"},
      {"a=b; PATH=/one; path=/two", "a|b|.www.example.com|/one"},
      {"a=b; path=", "a|b|.www.example.com|"},
      {"a=b; path; domain", "a|b|.www.example.com|/dir/"},
      {"a=b; Domain=example.com; domain=www.example.com", "a|b|.example.com|/dir/"},
      {"a=b; domain=.EXAMPLE.com.", "a|b|.EXAMPLE.com.|/dir/"},
      {"a=b;Secure", "a|b|.www.example.com|/dir/|secure"},
      {"a=b; secure=", "a|b|.www.example.com|/dir/|secure"},
      {"a=b; Secure =x", "a|b|.www.example.com|/dir/|secure"},
      {"secure; word; a=b", "a|b|.www.example.com|/dir/|secure"},
      {"a=b; secure=1; securely", "a|b|.www.example.com|/dir/"},
      {"", ""},
      {" ;; ", ""},
      {"secure", ""},
      {"a=b; domain=com", ""},
      {"a=b; domain=", ""},
      {"a=b; domain=example.com; domain=com", ""},
      {"a=b; domain=other.com", ""},
      {"a=b; domain=ample.com", ""},
      {"a=b; domain=deeper.www.example.com", ""},
  };
  for (const auto& [value, expected] : kCases) EXPECT_EQ(Parse(value), expected) << value;
  EXPECT_EQ(Parse("a=b", "h", "page"), "a|b|.h|/");
  // An address gets no leading dot, so it can match only itself and not the end of another
  // address.
  EXPECT_EQ(Parse("a=b", "10.0.0.1"), "a|b|10.0.0.1|/dir/");
  EXPECT_EQ(Parse("a=b; domain=0.0.1", "10.0.0.1"), "");
}

TEST(SetCookie, AgeWinsOverDateAndNeverOverflows) {
  const TestDevice device;
  const std::string date = "expires=Wed, 09 Jun 2021 10:18:14 GMT";
  // Ticks are microseconds since the start of the year 1: the first number reaches 1970, the
  // second goes on to the date above.
  constexpr KroRtcTick kDate = 62'135'596'800'000'000 + 1'623'233'894'000'000;
  EXPECT_EQ(Expiry(date), kDate);
  EXPECT_EQ(Expiry("expires=Wed, 09-Jun-2021 10:18:14 GMT"), kDate);
  // The last readable date wins, and an unreadable one after it does not erase it.
  EXPECT_EQ(Expiry("expires=Thu, 01 Jan 2015 00:00:00 GMT; " + date + "; expires=soon"), kDate);
  EXPECT_EQ(Expiry("max-age=x; max-age=-; max-age=; " + date), kDate);
  EXPECT_EQ(Expiry("expires=soon"), 0u);
  // This many seconds in microseconds would pass 64 bits, so the expiry stays at the largest tick
  // instead of wrapping round to an early one.
  EXPECT_EQ(Expiry("max-age=999999999999999999"), UINT64_MAX);
  EXPECT_EQ(Expiry("max-age=999999999999999999999999"), UINT64_MAX);

  const std::pair<std::string, KroRtcTick> kAges[] = {{"Max-Age=60; " + date, 60},
                                                      {date + "; max-age=60s", 60},
                                                      {"max-age=1; max-age=60; max-age=x", 60},
                                                      {"max-age=-5", 0},
                                                      {"max-age=-999999999999999999999999", 0}};
  for (const auto& [attributes, seconds] : kAges) {
    const KroRtcTick before = CurrentTick();
    // Taking the age off again must give the moment of parsing, which lies between two readings of
    // the clock. A negative age counts as 0 and expires at once.
    const KroRtcTick set_at = Expiry(attributes) - seconds * 1'000'000;
    EXPECT_TRUE(before <= set_at && set_at <= CurrentTick()) << attributes;
  }
}

TEST(CookieDomain, MustBeNarrowEnough) {
  for (const char* domain : {"example.com", ".example.de.", "ab.COM", "example.co.uk", "a.b.c"}) {
    EXPECT_TRUE(HasMinimumDomain(domain)) << domain;
  }
  // Dots at the ends do not count, and two labels are not always enough: "co.uk" is refused where
  // "ab.COM" passes.
  for (const char* domain : {"", ".", "com", ".com", ".com.", "co.uk", ".co.uk."}) {
    EXPECT_FALSE(HasMinimumDomain(domain)) << domain;
  }
}

TEST(CookieDomain, CoversWholeLabelsAndNoAddresses) {
  EXPECT_TRUE(DomainCovers(".example.com", "EXAMPLE.com."));
  EXPECT_TRUE(DomainCovers(".example.com.", "a.b.example.com"));
  EXPECT_TRUE(DomainCovers("10.0.0.1", "10.0.0.1"));
  EXPECT_FALSE(DomainCovers(".example.com", "badexample.com"));
  EXPECT_FALSE(DomainCovers(".example.com", "example.com.evil"));
  // Only a domain with a leading dot covers the hosts below it; without the dot the two must be
  // the same.
  EXPECT_FALSE(DomainCovers("example.com", "www.example.com"));
  EXPECT_FALSE(DomainCovers(".0.0.1", "10.0.0.1"));
  EXPECT_FALSE(DomainCovers(".", ""));
}

}  // namespace
}  // namespace http
