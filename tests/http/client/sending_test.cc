// What reaches the server, byte for byte.

#include "http/client/client_fixture.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

using SendingTest = ClientTest;

std::string Lines(const std::string& host) {
  return "Host: " + host + "\r\nUser-Agent: abc libhttp/1.61 (Varnholt)\r\n";
}

TEST_F(SendingTest, RequestsAreExactlyTheseBytes) {
  // Checks that nothing follows the request, whatever length its header announces.
  std::vector<std::string> received(6);
  ScriptedServer server([&](Peer& peer) {
    received[peer.number()] = peer.ReadRequest();
    peer.Send(Response(200, "", "Connection: close\r\nProxy-Connection: close\r\n"));
    received[peer.number()] += peer.ReadToEnd();
  });
  const std::string lines = Lines(server.host());
  const int32_t connection = Connect(server.Url());

  int32_t request = NewGet(connection, "/a?b#c");
  EXPECT_EQ(kroHttpAddRequestHeader(request, "X-T", "1", KRO_HTTP_HEADER_ADD), 0);
  EXPECT_EQ(Send(request), 0u);

  EXPECT_EQ(Send(NewPost(connection, 5), "hello"), 0u);

  const int32_t old_template = kroHttpCreateTemplate(context_, "abc", KRO_HTTP_VERSION_1_0, 0);
  EXPECT_EQ(
      Send(NewGet(kroHttpCreateConnection(old_template, "127.0.0.1", "HTTP", server.port(), 0))),
      0u);

  EXPECT_EQ(kroHttpSetChunkedTransferEnabled(connection, 1), 0);
  request = NewPost(connection, 0);
  EXPECT_EQ(Send(request, "hello"), 0u);
  EXPECT_EQ(Code(kroHttpSendRequest(request, nullptr, 1)), 0x804311fe);
  EXPECT_EQ(Status(request), 0x80431065);
  EXPECT_EQ(Send(request), 0u);
  // A request without a body must not announce chunks.
  EXPECT_EQ(Send(NewGet(connection)), 0u);

  EXPECT_EQ(kroHttpSetProxy(template_, 1, 1, "127.0.0.1", server.port()), 0);
  const int32_t proxied = Connect("http://h.test:81");
  EXPECT_EQ(Send(kroHttpCreateRequestWithURL(proxied, 0, "http://h.test:81/a", 0)), 0u);

  ASSERT_TRUE(Eventually([&] { return server.closed() == 6; }));
  EXPECT_THAT(
      received,
      ElementsAre(
          "GET /a?b#c HTTP/1.1\r\nX-T: 1\r\n" + lines + "Connection: Keep-Alive\r\n\r\n",
          "POST / HTTP/1.1\r\n" + lines +
              "Connection: Keep-Alive\r\nContent-Length: 5\r\n\r\nhello",
          "GET / HTTP/1.0\r\n" + lines + "Connection: close\r\n\r\n",
          "POST / HTTP/1.1\r\n" + lines +
              "Connection: Keep-Alive\r\nTransfer-Encoding: chunked\r\n\r\n5\r\nhello\r\n0\r\n\r\n",
          "GET / HTTP/1.1\r\n" + lines + "Connection: Keep-Alive\r\n\r\n",
          "GET http://h.test:81/a HTTP/1.1\r\n" + Lines("h.test:81") +
              "Proxy-Connection: Keep-Alive\r\n\r\n"));
}

TEST_F(SendingTest, LinesAreInheritedWhenAnObjectIsMade) {
  ScriptedServer server({Response(200)});
  kroHttpAddRequestHeader(template_, "T", "early", KRO_HTTP_HEADER_ADD);
  kroHttpAddRequestHeader(template_, "Gone", "1", KRO_HTTP_HEADER_ADD);
  kroHttpAddRequestHeader(template_, "host", "other", KRO_HTTP_HEADER_ADD);
  const int32_t connection = Connect(server.Url("/ignored"));
  kroHttpAddRequestHeader(template_, "T", "late", KRO_HTTP_HEADER_ADD);
  EXPECT_EQ(kroHttpRemoveRequestHeader(connection, "gone"), 0);
  EXPECT_EQ(kroHttpAddRequestHeaderRaw(connection, " C:  early", KRO_HTTP_HEADER_ADD), 0);
  kroHttpSetAcceptEncodingGZIPEnabled(connection, 1);
  const int32_t request =
      kroHttpCreateRequestWithURL2(connection, "PUT", "https://elsewhere/a/../b?q", 0);
  kroHttpAddRequestHeader(connection, "C", "late", KRO_HTTP_HEADER_OVERWRITE);
  EXPECT_EQ(kroHttpSetRequestContentLength(request, 2), 0);
  EXPECT_EQ(kroHttpDeleteTemplate(template_), 0);
  EXPECT_EQ(kroHttpDeleteConnection(connection), 0);

  KroHttpHeaderItem items[8];
  uint32_t count = 0;
  char length[21];
  uint32_t size = sizeof length;
  EXPECT_EQ(kroHttpRequestGetAllHeaders(request, items, &count, length, &size), 0);
  ASSERT_EQ(count, 7u);
  EXPECT_STREQ(items[0].name, "C");
  EXPECT_STREQ(items[5].value, "2");

  EXPECT_EQ(Send(request, "ab"), 0u);
  EXPECT_THAT(server.requests(),
              ElementsAre("PUT /b?q HTTP/1.1\r\nC: early\r\nHost: " + server.host() +
                          "\r\nT: early\r\nUser-Agent: abc libhttp/1.61 (Varnholt)\r\n"
                          "Connection: Keep-Alive\r\nContent-Length: 2\r\n"
                          "Accept-Encoding: gzip\r\n\r\nab"));
}

TEST_F(SendingTest, MethodsByName) {
  ScriptedServer server({Response(200), Response(200), Response(200)});
  const int32_t connection = Connect(server.Url());
  for (const char* name : {"OPTIONS", "POSTAL", "get"}) {
    EXPECT_EQ(Send(kroHttpCreateRequest2(connection, name, "/", 0)), 0u);
  }
  EXPECT_THAT(server.requests(),
              ElementsAre(StartsWith("OPTIONS / "), StartsWith("POST / "), StartsWith("get / ")));
  EXPECT_EQ(Send(kroHttpCreateRequest(connection, KRO_HTTP_METHOD_CUSTOM, "/", 0)), 0x8043106b);
}

TEST_F(SendingTest, ABodyComesInPiecesAndEndsAtItsLength) {
  ScriptedServer server({Response(201), Response(200, "next")});
  const int32_t connection = Connect(server.Url());
  const int32_t request = NewPost(connection, 10);
  EXPECT_EQ(Send(request), 0u);
  EXPECT_EQ(Send(request, "0123"), 0u);
  EXPECT_EQ(kroHttpSendRequest(request, nullptr, 6), 0);
  EXPECT_EQ(Status(request), 0x80431065);
  int32_t type;
  uint64_t length;
  EXPECT_EQ(kroHttpGetResponseContentLength(request, &type, &length), 0);
  EXPECT_EQ(type, KRO_HTTP_CONTENTLEN_NOT_FOUND);
  EXPECT_EQ(Code(kroHttpSetRequestContentLength(request, 4)), 0x80431021);
  EXPECT_EQ(Send(request, "456789 and more"), 0u);
  EXPECT_EQ(Status(request), 201u);
  EXPECT_EQ(Fetch(connection), "next");
  EXPECT_THAT(server.requests(), ElementsAre(EndsWith("\r\n\r\n0123456789"), StartsWith("GET ")));

  EXPECT_EQ(Send(request), 0x80431066);
  EXPECT_EQ(Status(request), 0x80431066);
}

TEST_F(SendingTest, ABodyIsSentAgainOnlyIfOneCallHasAllOfIt) {
  const std::string challenge = Response(401, "who?", "WWW-Authenticate: Basic realm=\"r\"\r\n");
  const std::string redirect = Response(307, "there", "Location: /b\r\n");
  for (const auto& [first_answer, status] : {std::pair(challenge, 401u), {redirect, 307u}}) {
    for (const std::string_view way : {"whole", "pieces", "chunks"}) {
      SCOPED_TRACE(testing::Message() << status << " " << way);
      ScriptedServer server({first_answer, Response(200)});
      const int32_t request = NewPost(Connect("http://u:p@" + server.host()), 5);
      kroHttpSetChunkedTransferEnabled(request, way == "chunks");
      EXPECT_EQ(Send(request, way == "whole" ? "" : way == "pieces" ? "he" : "hello"), 0u);
      EXPECT_EQ(Send(request, way == "whole" ? "hello" : way == "pieces" ? "llo" : ""), 0u);
      if (way == "whole") {
        EXPECT_EQ(Status(request), 200u);
        EXPECT_THAT(server.requests(), ElementsAre(EndsWith("\nhello"), EndsWith("\nhello")));
      } else {
        EXPECT_EQ(Status(request), status);
        EXPECT_THAT(first_answer, EndsWith("\n" + Body(request)));
        EXPECT_EQ(server.requests().size(), 1u);
      }
      EXPECT_EQ(server.connections(), 1);
    }
  }
}

TEST_F(SendingTest, AServerMayRefuseABodyBeforeItsEnd) {
  const std::string body(16 << 20, 'x');
  const struct {
    int answer;
    uint32_t status;
  } kCases[] = {{403, 403}, {401, 200}, {200, 0 /* a failure */}};
  for (const auto& test : kCases) {
    ScriptedServer server([&](Peer& peer) {
      const bool known = peer.ReadHeader().find("\r\nAuthorization: ") != std::string::npos;
      if (known) peer.Read(body.size() + 1);
      const int answer = known ? 200 : test.answer;
      peer.Send(Response(answer, "", "WWW-Authenticate: Basic realm=\"r\"\r\n"));
    });
    const int32_t request = NewPost(Connect("http://u:p@" + server.host()), body.size() + 1);
    Send(request, body);
    Send(request, "y");
    const uint32_t result = Status(request);
    EXPECT_EQ(result < 600 ? result : 0, test.status) << std::hex << result;
  }
}

}  // namespace
