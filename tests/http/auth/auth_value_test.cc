/*
 * Checks both halves of HTTP authentication: reading a challenge from a response head, and turning
 * a challenge, credentials and a request head into the value of an authorization line. The first
 * half goes through Parse, which flattens the result into one string. In the second, a test
 * changes the members of AuthValueTest, calls Create and then examines value_. The cnonce can't be
 * known beforehand, so it is read back from value_ to recompute the response.
 */
#include "http/auth/auth_value.h"

#include <gtest/gtest.h>

#include <string>

#include "http/auth/digest_check.h"
#include "http/http_error.h"
#include "support/device.h"

namespace http {
namespace {

// Returns the type, and then the texts in the order of kChallengeTexts, with "-" for each missing
// one.
std::string Parse(const std::string& value) {
  // The realm line after the field is bait: a parser that ran past the end of the value could take
  // x as the realm, where plain Basic must give none.
  const std::string header =
      "HTTP/1.1 401 X\r\nWWW-Authenticate: " + value + "\r\nrealm: =x\r\n\r\n";
  Challenge challenge;
  EXPECT_EQ(_kroHttpParseAuth(challenge, header, 401), 0) << value;
  std::string text = std::to_string(challenge.type);
  for (const auto part : kChallengeTexts) text.append("|").append((challenge.*part).value_or("-"));
  return challenge.stale ? text + "|stale" : text;
}

TEST(Challenge, ReadsParameters) {
  // The texts come out as realm, qop, nonce, opaque, algorithm and domain. Nothing between two
  // bars means present but empty, so an empty realm gives 1|| and a missing one 1|-|.
  const std::pair<const char*, const char*> kCases[] = {
      {"Basic", "0|-|-|-|-|-|-"},
      {"bASIC REALM=\"a, nonce=b\", charset=\"UTF-8\"", "0|a, nonce=b|-|-|-|-|-"},
      {"Digest realm=\"\",qop=\"auth,auth-int\", nonce=n=, opaque=\"o\", algorithm=MD5, "
       "domain=\"/a /b\", stale=TRUE",
       "1||auth|n=|o|MD5|/a /b|stale"},
      {"Digest nonce=n\r\n stale=\"false\",\r\n\tqop=auth-int", "1|-|auth|n|-|-|-"},
      {"Digest qop=other, realm=\"open", "1|open|other|-|-|-|-"},
      {"Digest realm=r, nonce", "1|r|-|-|-|-|-"},
      {"Digest realm=", "1||-|-|-|-|-"},
  };
  for (const auto& [value, expected] : kCases) EXPECT_EQ(Parse(value), expected) << value;
}

TEST(Challenge, TakesTheFirstFieldOfItsStatus) {
  Challenge challenge;
  constexpr std::string_view kBoth =
      "WWW-Authenticate: Negotiate\r\nWWW-Authenticate: Basic\r\nProxy-Authenticate: Digest\r\n";
  // Negotiate stands in the first field for 401, so the call fails although a Basic field follows.
  EXPECT_EQ(_kroHttpParseAuth(challenge, kBoth, 401), kUnknownAuthType);
  EXPECT_EQ(_kroHttpParseAuth(challenge, kBoth, 403), kNotFound);
  EXPECT_EQ(_kroHttpParseAuth(challenge, kBoth, 407), 0);
  EXPECT_EQ(challenge.type, KRO_HTTP_AUTH_PROXY_DIGEST);
  EXPECT_EQ(_kroHttpParseAuth(challenge, "WWW-Authenticate: Basic\r\n", 407), kNotFound);
  // The scheme must not be taken from the next line, although that line is named Basic.
  EXPECT_EQ(_kroHttpParseAuth(challenge, "WWW-Authenticate: \r\nBasic: x\r\n", 401), kBadResponse);
}

// The example of RFC 2617, section 3.5.
class AuthValueTest : public DeviceTest {
 protected:
  AuthValueTest() {
    challenge_.type = KRO_HTTP_AUTH_DIGEST;
    challenge_.realm = "testrealm@host.com";
    challenge_.nonce = kNonce;
    challenge_.qop = "auth";
    request_.host = "host.com";
    request_.port = 443;
    request_.path = "/dir/index.html";
  }

  int32_t Create() {
    std::pmr::string out;
    const int32_t result = createAuthValue(challenge_, credentials_, request_, "body", out);
    value_ = out;
    return result;
  }
  std::string Item(const std::string& name) const { return DigestItem(value_, name); }
  // Needs a Create before it, because the cnonce comes from value_.
  std::string Response(const std::string& ha1, const std::string& qop, const std::string& ha2) {
    return Md5(ha1 + ":" + kNonce + ":00000001:" + Item("cnonce") + ":" + qop + ":" + ha2);
  }

  const std::string kNonce = "dcd98b7102dd2f0e8b11d0f600bfb0c093";
  // MD5 of the user name, realm and password joined by colons; kHa2 is that of
  // GET:/dir/index.html. Both must change with the values that the constructor and credentials_
  // set.
  const std::string kHa1 = "939e7578ed9e3c518a452acee763bce9";
  const std::string kHa2 = "39aff3a2bab6126f332b942af96d3366";
  Challenge challenge_;
  Credentials credentials_{"Mufasa", "Circle Of Life"};
  RequestHead request_;
  std::string value_;
};

TEST_F(AuthValueTest, Basic) {
  challenge_.type = KRO_HTTP_AUTH_PROXY_BASIC;
  credentials_ = {"Aladdin", "open sesame"};
  ASSERT_EQ(Create(), 0);
  EXPECT_EQ(value_, "Basic QWxhZGRpbjpvcGVuIHNlc2FtZQ==");

  const std::string too_long(300, 'x');
  credentials_ = {too_long, too_long};
  ASSERT_EQ(Create(), 0);
  // Each text is cut to 256 characters. With the colon that is 513 bytes, or 171 groups of 3,
  // which make 684 characters after the 6 of the scheme and its space.
  EXPECT_EQ(value_.size(), 6 + (256 + 1 + 256) / 3 * 4u);
}

TEST_F(AuthValueTest, Digest) {
  challenge_.opaque = "5ccc";
  ASSERT_EQ(Create(), 0);
  EXPECT_EQ(Item("cnonce").size(), 32u);
  EXPECT_EQ(value_, "Digest username=\"Mufasa\", realm=\"testrealm@host.com\", nonce=\"" + kNonce +
                        "\", uri=\"/dir/index.html\", qop=\"auth\", nc=\"00000001\", cnonce=\"" +
                        Item("cnonce") + "\", response=\"" + Response(kHa1, "auth", kHa2) +
                        "\", opaque=\"5ccc\", ");
}

TEST_F(AuthValueTest, DigestWithoutQop) {
  challenge_.qop.reset();
  ASSERT_EQ(Create(), 0);
  EXPECT_EQ(Item("response"), Md5(kHa1 + ":" + kNonce + ":" + kHa2));
  // Empty means that the item is written with nothing in its quotes, while (none) means that it is
  // left out.
  EXPECT_EQ(Item("qop"), "");
  EXPECT_EQ(Item("opaque"), "(none)");
}

TEST_F(AuthValueTest, DigestOfSessionBodyAndTunnel) {
  challenge_.algorithm = "MD5-Sess";
  challenge_.qop = "auth-int";
  request_.method = KRO_HTTP_METHOD_CONNECT;
  ASSERT_EQ(Create(), 0);
  // The inner digest goes in as its 16 raw bytes, not as 32 hex digits.
  const std::string ha1 = Md5(Md5Bytes("Mufasa:testrealm@host.com:Circle Of Life") + ":" + kNonce +
                              ":" + Item("cnonce"));
  EXPECT_EQ(Item("response"),
            Response(ha1, "auth-int", Md5("CONNECT:host.com:443:" + Md5("body"))));
}

TEST_F(AuthValueTest, DigestRefusesLineEndsAndCustomMethods) {
  challenge_.opaque = "x\rHost: other";
  EXPECT_EQ(Create(), kBadArgument);
  challenge_.opaque.reset();
  credentials_.username = "a\r\nb";
  EXPECT_EQ(Create(), kBadArgument);
  request_.method = KRO_HTTP_METHOD_CUSTOM;
  // The user name still has its line end, so this result shows that the method is checked first.
  EXPECT_EQ(Create(), kBadMethod);
}

}  // namespace
}  // namespace http
