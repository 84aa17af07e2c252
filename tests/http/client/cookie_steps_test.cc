/*
 * Runs requests through scripted redirects and compares the Cookie value that each of them sent
 * with what the jar should hold by then. Responses fill the jar through Set-Cookie lines, and some
 * tests also change it by direct calls on the context. The jar belongs to the context, so cookies
 * from one request show up in later ones and in direct queries.
 */
#include "http/client/many_hosts_fixture.h"

namespace {

// The texts go in as they are, so an empty one makes a line without a value and one with a line
// break makes a folded line.
std::string Setting(const Texts& cookies) {
  std::string lines;
  for (const std::string& cookie : cookies) lines += "Set-Cookie:" + cookie + "\r\n";
  return lines;
}

class CookieTest : public ManyHostsTest {
 protected:
  // Returns the "Cookie" line's value for a URL, or an empty text if there are no cookies.
  std::string Cookies(const char* url) {
    // Starts empty, so that a failed query reads as no cookies. The result must agree with the
    // text: 0 with cookies, 0x80431025 without.
    char text[100] = "";
    const uint32_t result = kroHttpGetCookie(context_, url, text, sizeof text, nullptr);
    EXPECT_EQ(result, *text != '\0' ? 0 : 0x80431025);
    return text;
  }
};

// The third request, to home.test, sends first=1, and its response deletes that cookie with
// max-age=0. The fourth sends second=2 to other.test. The fifth sends nothing, which also proves
// that other.test could not plant a cookie for home.test.
TEST_F(CookieTest, EachHostOfARedirectHasItsOwn) {
  const Texts responses = {
      Redirect(302, "http://other.test/", Setting({"first=1"})),
      Redirect(302, "http://home.test/back", Setting({"second=2", "planted=3; domain=home.test"})),
      Redirect(302, "http://other.test/", Setting({"first=; max-age=0"})),
      Redirect(302, "http://home.test/")};
  EXPECT_EQ(Run("http://home.test/", responses), 200u);
  EXPECT_EQ(Sent("Cookie"), (Texts{"", "", "first=1", "second=2", ""}));
}

TEST_F(CookieTest, ASecureOneDoesNotLeaveTls) {
  AllowTls();
  ASSERT_EQ(kroHttpAddCookie(context_, "https://home.test/", "a=1; secure", 0), 0);
  EXPECT_EQ(Run("https://home.test/", {Response(200), Redirect(302, "http://home.test/")}), 200u);
  // The request answered by the plain 200 must not carry the cookie, the one answered by the
  // redirect does, and the last one, over http, doesn't.
  EXPECT_EQ(Sent("Cookie"), (Texts{"", "a=1", ""}));
}

TEST_F(CookieTest, BadOnesCostNeitherTheResponseNorTheOthers) {
  const Texts cookies = {"",
                         "a=1",
                         " ",
                         ";",
                         "big=" + std::string(4096, 'x'),
                         "b=2\r\n folded",
                         "c=3; domain=test",
                         "d=4; path=/",
                         ""};
  // A cookie without a path gets the directory of the URL's path, here /dir. The slash in the
  // query must not count, or a=1 would be missing below.
  EXPECT_EQ(Run("http://home.test/dir/page?x=/y", {Response(200, "", Setting(cookies))}), 200u);
  EXPECT_EQ(Cookies("http://home.test/dir/"), "a=1; d=4");
}

TEST_F(CookieTest, CallbacksSeeAndRefuseThem) {
  Texts seen;
  // The lambdas capture nothing, so that they convert to plain function pointers; `seen` reaches
  // them through the last argument. A result other than 0 refuses the cookie, here b=2.
  const auto receive = [](int32_t, const char* url, const char* value, uint32_t length, void* to) {
    static_cast<Texts*>(to)->push_back(std::string(url) + " sets " + std::string(value, length));
    return *value == 'b' ? 1 : 0;
  };
  const auto send = [](int32_t request, const char* url, const char* cookies, void* to) {
    static_cast<Texts*>(to)->push_back(std::string(url) + " gets " + cookies);
    // The jar's lock is not held.
    KroHttpCookieStats stats;
    // Bits 16 to 27 of a request's id give its context: an id of 0x00030007 would give 3.
    EXPECT_EQ(kroHttpGetCookieStats(request >> 16 & 0xfff, &stats), 0);
    // A negative result withholds the cookies, so the last request sends none although the
    // callback saw a=1.
    return std::string_view(url).ends_with("no") ? -1 : 1;
  };
  kroHttpSetCookieRecvCallback(template_, receive, &seen);
  kroHttpSetCookieSendCallback(template_, send, &seen);
  Run("http://home.test/", {Redirect(302, "yes", Setting({"a=1", "b=2"})), Redirect(302, "no")});
  EXPECT_EQ(Sent("Cookie"), (Texts{"", "a=1", ""}));
  EXPECT_EQ(seen, (Texts{"http://home.test/ sets a=1", "http://home.test/ sets b=2",
                         "http://home.test/yes gets a=1", "http://home.test/no gets a=1"}));
}

// A request with cookies disabled neither sends a=1 nor stores b=2, but leaves the jar alone. A
// limit of 0 per domain applies to the whole context, and even the older a=1 is no longer given
// out.
TEST_F(CookieTest, TwoWaysToTakeNone) {
  ASSERT_EQ(kroHttpAddCookie(context_, "http://home.test/", "a=1", 0), 0);
  const int32_t request = New("http://home.test/");
  kroHttpSetCookieEnabled(request, 0);
  Run(request, {Response(200, "", Setting({"b=2"}))});
  EXPECT_EQ(Sent("Cookie"), Texts{""});
  EXPECT_EQ(Cookies("http://home.test/"), "a=1");

  ASSERT_EQ(kroHttpSetCookieMaxNumPerDomain(context_, 0), 0);
  Run("http://home.test/", {Response(200, "", Setting({"b=2"}))});
  EXPECT_EQ(Cookies("http://home.test/"), "");
}

TEST_F(CookieTest, CallsOnTheJar) {
  constexpr char kUrl[] = "http://home.test/x/../dir/page";
  // The last text would add a header line of its own to requests.
  for (const char* none : {"", "a=1; domain=other.test", "a=1\r\nHost: other"}) {
    EXPECT_EQ(kroHttpAddCookie(context_, kUrl, none, 0), http::kBadArgument) << none;
  }
  EXPECT_EQ(kroHttpAddCookie(context_, "http://home.test:8x/", "a=1", 0), http::kBadUri);
  // The length of 15 ends the text after "max-age=600", so "secure" is not seen. If it were, the
  // http queries below would not get the cookie.
  ASSERT_EQ(kroHttpAddCookie(context_, kUrl, "a=1;max-age=600;secure", 15), 0);

  char data[100];
  uint32_t size = 0;
  EXPECT_EQ(kroHttpGetCookie(context_, kUrl, nullptr, 0, &size), 0);
  // The size asked for exceeds the 4 bytes of "a=1" and its terminator.
  EXPECT_EQ(size, 6u);
  EXPECT_EQ(kroHttpGetCookie(context_, kUrl, data, 3, &size), http::kBufferTooSmall);

  ASSERT_EQ(kroHttpCookieExport(context_, data, sizeof data, &size), 0);
  // With a limit of 0 the import succeeds but keeps nothing, and with 100 the same data brings the
  // cookie back. Each limit is left at 100, so that the next one is tested alone.
  for (const auto limit :
       {kroHttpSetCookieTotalMaxSize, kroHttpSetCookieMaxSize, kroHttpSetCookieMaxNum}) {
    ASSERT_EQ(limit(context_, 0), 0);
    ASSERT_EQ(kroHttpCookieImport(context_, data, size), 0);
    EXPECT_EQ(Cookies(kUrl), "");
    ASSERT_EQ(limit(context_, 100), 0);
    ASSERT_EQ(kroHttpCookieImport(context_, data, size), 0);
    EXPECT_EQ(Cookies("http://home.test/dir/"), "a=1");
  }
  EXPECT_EQ(kroHttpCookieFlush(context_), 0);
  EXPECT_EQ(Cookies(kUrl), "");
}

}  // namespace
