// Responses in every framing: whole, cut short and damaged.

#include "http/client/client_fixture.h"

namespace {

class ReceivingTest : public ClientTest {
 protected:
  struct Outcome {
    uint32_t result;  // of the send, or of the last read
    std::string body;
    bool operator==(const Outcome&) const = default;
    friend void PrintTo(const Outcome& outcome, std::ostream* out) {
      *out << std::hex << outcome.result << " \"" << outcome.body << '"';
    }
  };

  // Makes a request to a server that sends `response` and closes.
  Outcome Receive(const std::string& response) {
    ScriptedServer server([&](Peer& peer) {
      peer.ReadRequest();
      peer.Send(response);
    });
    const int32_t connection = Connect(server.Url());
    const int32_t request = NewGet(connection);
    Outcome outcome = {Send(request), ""};
    if (outcome.result == 0) outcome.result = Read(request, outcome.body);
    EXPECT_EQ(LastError(request), outcome.result);
    char byte;
    EXPECT_EQ(Code(kroHttpReadData(request, &byte, 1)), outcome.result);
    kroHttpDeleteRequest(request);
    kroHttpDeleteConnection(connection);
    return outcome;
  }
};

TEST_F(ReceivingTest, EveryFramingIsReadWholeAndLeavesTheSocketClean) {
  // The text of many "z" is much longer than a single read, but compresses to only a few bytes.
  for (const std::string& text : {Letters(5000), std::string(20'000, 'z')}) {
    const struct {
      std::string response;
      int32_t length_type;
    } cases[] = {
        {Response(200, text), KRO_HTTP_CONTENTLEN_EXIST},
        {"HTTP/1.1 100 Continue\r\n\r\n" + Response(200, text), KRO_HTTP_CONTENTLEN_EXIST},
        {ChunkedResponse(text), KRO_HTTP_CONTENTLEN_CHUNK_ENC},
        {Response(200, Gzip(text), kGzipLine), KRO_HTTP_CONTENTLEN_NOT_FOUND},
        {Response(200, Gzip(text) + "padding", kGzipLine), KRO_HTTP_CONTENTLEN_NOT_FOUND},
        {ChunkedResponse(Gzip(text), kGzipLine), KRO_HTTP_CONTENTLEN_CHUNK_ENC},
    };
    for (const auto& [response, length_type] : cases) {
      // With blocks of one byte, the stream's end is seen before what follows it is read.
      for (const auto& [block, step] : {std::pair(1500, 512), {1, 100'000}, {64, 1}}) {
        SCOPED_TRACE(testing::Message() << response.substr(0, 70) << block);
        ScriptedServer server({response, Response(200, "next")});
        kroHttpSetRecvBlockSize(template_, block);
        const int32_t connection = Connect(server.Url());
        const int32_t request = NewGet(connection);
        ASSERT_EQ(Send(request), 0u);
        EXPECT_EQ(Status(request), 200u);
        int32_t type;
        uint64_t length;
        EXPECT_EQ(kroHttpGetResponseContentLength(request, &type, &length), 0);
        EXPECT_EQ(type, length_type);
        EXPECT_EQ(length, type == KRO_HTTP_CONTENTLEN_EXIST ? text.size() : 0);
        EXPECT_EQ(kroHttpReadData(request, &type, 0), 0);
        EXPECT_TRUE(Body(request, step) == text);
        EXPECT_EQ(Fetch(connection), "next");
        EXPECT_EQ(server.connections(), 1);
        kroHttpDeleteRequest(request);
        kroHttpDeleteConnection(connection);
      }
    }
  }
}

TEST_F(ReceivingTest, NoTruncationPassesForAWholeBody) {
  const std::string text = Letters(40);
  const std::string header_without_length = "HTTP/1.1 200 OK\r\n" + std::string(kGzipLine) + "\r\n";
  for (const std::string& response :
       {Response(200, text), ChunkedResponse(text), Response(200, Gzip(text), kGzipLine),
        header_without_length + Gzip(text)}) {
    for (size_t size = 0; size < response.size(); ++size) {
      if (response.substr(0, size) == header_without_length) continue;  // complete, with no body
      const Outcome outcome = Receive(response.substr(0, size));
      ASSERT_EQ(outcome.result, 0x80431064) << response.substr(0, size);
      EXPECT_TRUE(text.starts_with(outcome.body));
    }
    EXPECT_EQ(Receive(response), (Outcome{0, text}));
  }
}

TEST_F(ReceivingTest, OddAndDamagedResponses) {
  std::string wrong_checksum = Gzip("text");
  wrong_checksum[wrong_checksum.size() - 5] ^= 1;
  const std::pair<std::string, Outcome> cases[] = {
      {"HTTP/1.0 200 OK\n\nup to the end", {0, "up to the end"}},
      {"HTTP/1.1 200 OK\r\nContent-Length: 9\r\n\r\nshort", {0x80431064, "short"}},
      {"HTTP/1.1 200 OK\r\nContent-Length: 1x\r\n\r\n1", {0x80431064, ""}},
      {"HTTP/1.1 200 OK\r\nContent-Length: 99999999999999999999\r\n\r\n", {0x80431064, ""}},
      {Response(200, "ab", "Content-Length: 1\r\n"), {0, "a"}},
      {ChunkedResponse("ab", "Content-Length: 1\r\n"), {0, "ab"}},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: identity, chunked\r\n\r\n2\r\nab\r\n0\r\n\r\n",
       {0, "ab"}},
      {"HTTP/1.1 101 X\r\n\r\nanother protocol", {0x80431064, ""}},
      // The caller would take a short read for the end of the body. The bytes before a failure are
      // therefore returned only if the peer has closed the connection.
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nab\r\n", {0x80431064, "ab"}},
      {"HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n2\r\nab\r\nzz\r\n\r\n",
       {0x80431064, ""}},
      {Response(200, "not packed", kGzipLine), {0x80431064, ""}},
      {Response(200, wrong_checksum, kGzipLine), {0x80431064, ""}},
      {ChunkedResponse(Gzip("text").substr(0, 12), kGzipLine), {0x80431064, ""}},
      {ChunkedResponse("", kGzipLine), {0, ""}},
      {Response(200, "as it is", "Content-Encoding: deflate\r\n"), {0, "as it is"}},
      {Response(200, "ok", "Set-Cookie:\r\nSet-Cookie: \r\nSet-Cookie: a=b\r\n"), {0, "ok"}},
      {Response(302, "", "Location: \r\nX: /next\r\n"), {0x80431064, ""}},
      {Response(200, "", "X: " + Letters(6000) + "\r\n"), {0x80431073, ""}},
      {"<html>\n\n", {0x80432060, ""}},
  };
  for (const auto& [response, outcome] : cases) EXPECT_EQ(Receive(response), outcome) << response;
  char cookies[16] = "";
  EXPECT_EQ(kroHttpGetCookie(context_, "http://127.0.0.1/", cookies, sizeof cookies, nullptr), 0);
  EXPECT_STREQ(cookies, "a=b");

  kroHttpSetResponseHeaderMaxSize(template_, -1);
  kroHttpSetHttp09Enabled(template_, 1);
  EXPECT_EQ(Receive(Response(200, "ok", "X: " + Letters(6000) + "\r\n")), (Outcome{0, "ok"}));
  EXPECT_EQ(Receive("<html>\n\n"), (Outcome{0, "<html>\n\n"}));
  EXPECT_EQ(Receive("hi"), (Outcome{0, "hi"}));
}

TEST_F(ReceivingTest, SomeResponsesHaveNoBodyWhateverTheySay) {
  ScriptedServer server({"HTTP/1.1 204 No Content\r\n\r\n",
                         "HTTP/1.1 304 Not Modified\r\nContent-Length: 7\r\n\r\n",
                         Response(200, "", kGzipLine),
                         "HTTP/1.1 200 OK\r\nContent-Length: 7\r\n\r\n", Response(200, "next")});
  const int32_t connection = Connect(server.Url());
  // No response is read, and no request deleted. The next request therefore gets the connection
  // only if a response without a body releases it by itself.
  kroHttpSetConnectTimeOut(connection, 2'000'000);
  for (const uint32_t status : {204, 304, 200}) {
    const int32_t request = NewGet(connection);
    ASSERT_EQ(Send(request), 0u);
    EXPECT_EQ(Status(request), status);
  }
  const int32_t head = kroHttpCreateRequest(connection, KRO_HTTP_METHOD_HEAD, "/", 0);
  ASSERT_EQ(Send(head), 0u);
  char byte;
  EXPECT_EQ(Code(kroHttpReadData(head, &byte, 1)), 0x8043106f);
  int32_t type;
  uint64_t length;
  EXPECT_EQ(kroHttpGetResponseContentLength(head, &type, &length), 0);
  EXPECT_EQ(length, 7u);
  EXPECT_EQ(Fetch(connection), "next");
  EXPECT_EQ(server.connections(), 1);
}

TEST_F(ReceivingTest, TheHeaderIsThatOfTheResponseAtHand) {
  const std::string redirect = Response(302, "", "Location: /b\r\n");
  ScriptedServer server({redirect, Response(200, "", "X:  y\n")});
  const int32_t request = NewGet(Connect(server.Url()));
  static const auto header_of = [](int32_t id) {
    char* header = nullptr;
    uint32_t size = 0;
    EXPECT_EQ(kroHttpGetAllResponseHeaders(id, &header, &size), 0);
    return std::string_view(header, size);
  };
  const auto look = [](int32_t id, int32_t, int32_t*, const char*, void* seen) {
    *static_cast<std::string*>(seen) = header_of(id);
    EXPECT_EQ(Send(id), 0x80431021);
    return 0;
  };
  std::string seen;
  kroHttpSetRedirectCallback(request, look, &seen);
  ASSERT_EQ(Send(request), 0u);
  EXPECT_EQ(seen, redirect + '\0');
  EXPECT_EQ(header_of(request), Response(200, "", "X:  y\n") + '\0');
  EXPECT_EQ(header_of(request).data(), header_of(request).data());
}

}  // namespace
