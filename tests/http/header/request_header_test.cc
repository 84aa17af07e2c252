/*
 * Builds the text of requests from a RequestHead and a list of extra headers, and compares it byte
 * for byte. Request gives a plain starting point, and the cases change a few of its fields to show
 * what a proxy, a tunnel, the method or the body does to the text. The same head also goes through
 * the digest URI and the listing of headers. The chunk size line and the skipping of a line that
 * arrives in pieces are tested at the end.
 */
#include "http/header/request_header.h"

#include <gtest/gtest.h>

#include <functional>

#include "base/result.h"
#include "http/header/chunk_lines.h"
#include "support/limited_memory.h"

namespace {

using http::HeaderList;
using http::RequestHead;

// A request for "/a?b#c" on port 81 of the host "h.test".
RequestHead Request() {
  RequestHead request;
  request.keep_alive = true;
  request.host = "h.test";
  request.port = 81;
  request.path = "/a";
  // The query and the fragment carry their own "?" and "#"; the builder only joins the parts.
  request.query = "?b";
  request.fragment = "#c";
  return request;
}

class RequestHeaderTest : public testing::Test {
 protected:
  RequestHeaderTest() {
    // The list puts the newest entry first, so these appear in the request in reverse:
    // credentials, host, agent.
    headers_.Add("User-Agent", "abc", KRO_HTTP_HEADER_ADD);
    headers_.Add("Host", "h.test:81", KRO_HTTP_HEADER_ADD);
    headers_.Add("Proxy-Authorization", "secret", KRO_HTTP_HEADER_ADD);
  }

  LimitedMemory memory_;
  HeaderList headers_{&memory_};
};

TEST_F(RequestHeaderTest, Text) {
  const std::string host = "Host: h.test:81\r\n";
  const std::string credentials = "Proxy-Authorization: secret\r\n";
  const std::string agent = "User-Agent: abc\r\n";
  const std::string end = "\r\n";
  // A plain request through a proxy names the whole URL and uses "Proxy-Connection". CONNECT names
  // host and port, even the usual 443, and leaves out the agent. With both `proxy` and `tls` set,
  // other methods are written as to the server itself, without the proxy's credentials. POST
  // without a length says 0, and `chunked` wins over a given length. An unknown method gives an
  // empty text but no error.
  const struct {
    std::function<void(RequestHead&)> change;
    std::string text;
  } kCases[] = {
      {[](auto&) {},
       "GET /a?b#c HTTP/1.1\r\n" + credentials + host + agent + "Connection: Keep-Alive\r\n" + end},
      {[](auto& request) {
         request.http_1_0 = true;
         request.keep_alive = false;
         request.path = "";
         request.query = "";
         request.fragment = "";
       },
       "GET / HTTP/1.0\r\n" + credentials + host + agent + "Connection: close\r\n" + end},
      {[](auto& request) { request.proxy = true; }, "GET http://h.test:81/a?b#c HTTP/1.1\r\n" +
                                                        credentials + host + agent +
                                                        "Proxy-Connection: Keep-Alive\r\n" + end},
      {[](auto& request) {
         request.proxy = true;
         request.port = 80;
         request.path = " ";
       },
       "GET http://h.test/?b#c HTTP/1.1\r\n" + credentials + host + agent +
           "Proxy-Connection: Keep-Alive\r\n" + end},
      {[](auto& request) {
         request.proxy = true;
         request.tls = true;
         request.port = 443;
         request.method = KRO_HTTP_METHOD_CONNECT;
       },
       "CONNECT h.test:443 HTTP/1.1\r\n" + credentials + host + "Proxy-Connection: Keep-Alive\r\n" +
           end},
      {[](auto& request) {
         request.proxy = true;
         request.tls = true;
       },
       "GET /a?b#c HTTP/1.1\r\n" + host + agent + "Connection: Keep-Alive\r\n" + end},
      {[](auto& request) {
         request.method = KRO_HTTP_METHOD_POST;
         request.accept_gzip = true;
       },
       "POST /a?b#c HTTP/1.1\r\n" + credentials + host + agent + "Connection: Keep-Alive\r\n" +
           "Content-Length: 0\r\nAccept-Encoding: gzip\r\n" + end},
      {[](auto& request) {
         request.method = KRO_HTTP_METHOD_CUSTOM;
         request.custom_method = "PATCH";
         request.content_length = UINT64_MAX;
       },
       "PATCH /a?b#c HTTP/1.1\r\n" + credentials + host + agent + "Connection: Keep-Alive\r\n" +
           "Content-Length: 18446744073709551615\r\n" + end},
      {[](auto& request) {
         request.method = KRO_HTTP_METHOD_PUT;
         request.content_length = 5;
         request.chunked = true;
       },
       "PUT /a?b#c HTTP/1.1\r\n" + credentials + host + agent + "Connection: Keep-Alive\r\n" +
           "Transfer-Encoding: chunked\r\n" + end},
      {[](auto& request) { request.method = static_cast<KroHttpMethods>(9); }, ""},
      {[](auto& request) { request.method = static_cast<KroHttpMethods>(-1); }, ""},
  };
  for (const auto& [change, text] : kCases) {
    // A new head for each case keeps one change from reaching the next.
    RequestHead request = Request();
    change(request);
    std::pmr::string out(&memory_);
    EXPECT_EQ(http::_kroHttpBuildReqHeader(request, headers_, out), 0);
    EXPECT_EQ(std::string_view(out), text);
  }
}

TEST_F(RequestHeaderTest, NoMemory) {
  std::pmr::string out(&memory_);
  memory_.SetLeft(0);
  EXPECT_EQ(http::_kroHttpBuildReqHeader(Request(), headers_, out), base::ErrorCode(0x80431022));
  // A text grown piece by piece would allocate several times, so the builder has to reserve the
  // full length before it writes.
  memory_.SetLeft(1);
  EXPECT_EQ(http::_kroHttpBuildReqHeader(Request(), headers_, out), 0)
      << "one allocation is enough";
}

TEST_F(RequestHeaderTest, DigestUri) {
  RequestHead request = Request();
  request.proxy = true;
  std::pmr::string out(&memory_);
  EXPECT_EQ(http::_kroHttpBuildDigestAuthUri(request, out), 0);
  // The URI stays relative although the request goes through a proxy; only CONNECT uses host and
  // port.
  EXPECT_EQ(out, "/a?b#c");
  request.method = KRO_HTTP_METHOD_CONNECT;
  EXPECT_EQ(http::_kroHttpBuildDigestAuthUri(request, out), 0);
  EXPECT_EQ(out, "h.test:81");
}

TEST_F(RequestHeaderTest, HostAndUserAgent) {
  const struct {
    bool tls;
    uint16_t port;
    const char* value;
  } kHosts[] = {{false, 80, "h"}, {false, 443, "h:443"}, {true, 443, "h"}, {true, 80, "h:80"}};
  std::pmr::string out(&memory_);
  for (const auto& [tls, port, value] : kHosts) {
    EXPECT_EQ(http::_kroHttpCreateHostHeader(tls, "h", port, out), 0);
    EXPECT_EQ(out, value);
  }
  // The upper two bytes hold the version as hexadecimal digits: 0x01 and 0x61 give "1.61", 0x12
  // and 0x05 give "12.05". The major part loses its leading zero, the minor part keeps it.
  EXPECT_EQ(http::_kroHttpCreateUserAgentStr("abc", 0x01610001, out), 0);
  EXPECT_EQ(out, "abc libhttp/1.61 (Varnholt)");
  EXPECT_EQ(http::_kroHttpCreateUserAgentStr("", 0x12050000, out), 0);
  EXPECT_EQ(out, "libhttp/12.05 (Varnholt)");
}

TEST_F(RequestHeaderTest, Listing) {
  RequestHead request = Request();
  request.method = KRO_HTTP_METHOD_POST;
  request.content_length = 12345;
  request.accept_gzip = true;
  uint32_t count = 0;
  uint32_t size = 0;
  // With null arrays the call only reports what is needed: three entries from the list and three
  // made from the request, and 21 bytes, enough for the 20 digits of the largest 64-bit length and
  // a NUL.
  ASSERT_EQ(http::_kroHttpGetAllHeader(request, headers_, nullptr, &count, nullptr, &size), 0);
  ASSERT_EQ(count, 6u);
  ASSERT_EQ(size, 21u);

  KroHttpHeaderItem items[6];
  char length[21];
  ASSERT_EQ(http::_kroHttpGetAllHeader(request, headers_, items, &count, length, &size), 0);
  std::string text;
  for (const auto& [name, value] : items) text.append(name).append("=").append(value).append(";");
  EXPECT_EQ(text,
            "Proxy-Authorization=secret;Host=h.test:81;User-Agent=abc;Connection=Keep-Alive;"
            "Content-Length=12345;Accept-Encoding: =gzip;");
  // Five bytes cannot hold "12345" and its NUL.
  size = 5;
  EXPECT_EQ(http::_kroHttpGetAllHeader(request, headers_, items, &count, length, &size),
            base::ErrorCode(0x80431104));
}

TEST(ChunkLines, SizeLine) {
  EXPECT_EQ(http::_kroHttpBuildChunkHeader(26), "1a\r\n");
  EXPECT_EQ(http::_kroHttpBuildChunkHeader(0), "0\r\n");
  EXPECT_EQ(http::_kroHttpBuildChunkHeader(UINT32_MAX), "ffffffff\r\n");
}

TEST(ChunkLines, SkipsALineInPieces) {
  // A lone "\n" or "\r" does not end the line, only both together do. With pieces of one byte the
  // pair is split, so the skipper has to remember the "\r" between calls.
  const std::string line = "a\nb\rc\r\n";
  const std::string text = line + "rest";
  for (size_t size = 1; size <= text.size(); size++) {
    http::LineSkipper skipper;
    std::string_view rest;
    size_t begin = 0;
    bool ended = false;
    while (!ended) {
      ASSERT_LT(begin, text.size());
      rest = std::string_view(text).substr(begin, size);
      const size_t given = rest.size();
      ended = skipper.Skip(rest);
      // Skip shortens `rest` to what it did not use. With one piece of 11 bytes, 4 remain, so
      // `begin` moves by 7, the length of the line.
      begin += given - rest.size();
    }
    EXPECT_EQ(begin, line.size());
    EXPECT_EQ(skipper.length(), line.size());
  }
}

}  // namespace
