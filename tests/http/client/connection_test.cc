// How a connection keeps its socket from request to request, and which requests may use it.

#include <future>

#include "http/client/client_fixture.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;
using testing::StartsWith;

// Adds a look at the library's own record of a connection, so that a test can tell an idle, kept
// socket from a lost one without sending a request.
class ConnectionTest : public ClientTest {
 protected:
  static bool IsReusable(int32_t connection) {
    KroHttpConnectionStat stat = {};
    EXPECT_EQ(kroHttpDbgGetConnectionStat(connection, &stat), 0);
    return stat.reusable == 1;
  }
};

// Each case sends its response and then "next" to a second request on the same connection. The
// server's count of connections tells the outcome: 1 if the second request went over the first
// socket, 2 if it needed a new one.
TEST_F(ConnectionTest, ASocketIsKeptOnlyIfAllAgree) {
  // HTTP/1.0 keeps the socket only with an explicit keep-alive. The last two cases have bytes left
  // over, either after the response or after the gzip data that unpacks to "a". A later request
  // would take such bytes for its answer, so the socket must go.
  const struct {
    std::string response;
    bool keep_alive;
    bool read;
    int connections;
  } cases[] = {
      {Response(200, "a"), true, true, 1},
      {Response(200, "a"), false, true, 2},
      {Response(200, "a"), true, false, 2},
      {Response(200, "a", "Connection: Close\r\n"), true, true, 2},
      {"HTTP/1.0 200 OK\r\nContent-Length: 1\r\n\r\na", true, true, 2},
      {"HTTP/1.0 200 OK\r\nConnection: keep-alive\r\nContent-Length: 1\r\n\r\na", true, true, 1},
      {Response(200, "a") + Response(200, "unasked"), true, true, 2},
      {Response(200, Gzip("a") + Letters(3000), kGzipLine), true, true, 2},
  };
  for (const auto& [response, keep_alive, read, connections] : cases) {
    SCOPED_TRACE(response.substr(0, 100));
    ScriptedServer server({response, Response(200, "next")});
    const int32_t connection =
        kroHttpCreateConnection(template_, "localhost", "http", server.port(), keep_alive);
    const int32_t request = NewGet(connection);
    ASSERT_EQ(Send(request), 0u);
    // Without this the request is deleted with its body still unread, which must cost the socket.
    if (read) {
      EXPECT_EQ(Body(request), "a");
    }
    EXPECT_EQ(kroHttpDeleteRequest(request), 0);
    EXPECT_EQ(Fetch(connection), "next");
    EXPECT_EQ(server.connections(), connections);
  }
}

TEST_F(ConnectionTest, ASocketThatTheServerHasClosedIsNotUsed) {
  // The handler answers a single request and returns, and the answer's body is the request itself,
  // so the client can check what arrived.
  ScriptedServer server([](Peer& peer) { peer.Send(Response(200, peer.ReadRequest())); });
  const int32_t connection = Connect(server.Url());
  Fetch(connection);
  // The server's close arrives some time after the body, so the test waits until the connection
  // has noticed it. Otherwise the POST could go out on the dying socket.
  ASSERT_TRUE(Eventually([&] { return !IsReusable(connection); }));
  // This request could not be sent twice, because its body comes in two pieces.
  const int32_t request = NewPost(connection, 2);
  EXPECT_EQ(Send(request, "a"), 0u);
  EXPECT_EQ(Send(request, "b"), 0u);
  EXPECT_THAT(Body(request), EndsWith("\r\n\r\nab"));
}

// An empty answer stands for a server that takes the request and closes without a word. The first
// answer serves Fetch, which leaves a kept socket for the POST to fail on.
TEST_F(ConnectionTest, ARequestThatAKeptSocketSwallowsIsSentOnceMore) {
  const std::string ok = Response(200);
  const struct {
    std::vector<std::string> answers;
    std::vector<std::string> pieces;
    uint32_t status;
  } cases[] = {
      {{ok, "", ok}, {"hello"}, 200},
      {{ok, "", ""}, {"hello"}, 0x80431064},
      {{ok, ""}, {"he", "llo"}, 0x80431064},
  };
  // In the first case the POST is swallowed, repeated and answered, which makes three requests. In
  // the second the repeat is swallowed too and there is no third try. In the third the body came
  // as "he" and "llo", so it isn't repeated and the count stays at two.
  for (const auto& [answers, pieces, status] : cases) {
    ScriptedServer server(answers);
    const int32_t connection = Connect(server.Url());
    Fetch(connection);
    EXPECT_TRUE(IsReusable(connection));
    const int32_t request = NewPost(connection, 5);
    kroHttpAddRequestHeader(request, "Cookie", "own=1", KRO_HTTP_HEADER_ADD);
    // The results of Send are left unchecked because Status reports the same failure later.
    for (const std::string& piece : pieces) Send(request, piece);
    EXPECT_EQ(Status(request), status);
    const std::vector<std::string> requests = server.requests();
    ASSERT_EQ(requests.size(), answers.size());
    // The repeat must equal the first try in every byte, the added Cookie line included.
    EXPECT_EQ(requests.back(), requests[1]);
  }
}

// The first connection answers one request and fails the second, and any later connection answers
// normally. With no byte of an answer the request is sent again and succeeds. After "HTTP/1." the
// server has begun to answer, so the request fails instead.
TEST_F(ConnectionTest, AResetCountsAsACloseButAnAnswerBegunDoesNot) {
  for (const std::string start : {"", "HTTP/1."}) {
    ScriptedServer server([&](Peer& peer) {
      peer.ReadRequest();
      peer.Send(Response(200));
      if (peer.number() > 0) return;
      peer.ReadRequest();
      peer.Send(start);
      // Lingering for zero seconds turns the close into a reset. It is on only for the empty
      // start; the other case closes normally.
      const linger reset = {.l_onoff = start.empty(), .l_linger = 0};
      setsockopt(peer.socket(), SOL_SOCKET, SO_LINGER, &reset, sizeof reset);
    });
    const int32_t connection = Connect(server.Url());
    Fetch(connection);
    EXPECT_EQ(Send(NewGet(connection)), start.empty() ? 0 : 0x80431064);
  }
}

// Both servers allow their sockets to be kept, so each switch of the proxy finds an idle socket
// that leads to the wrong peer.
TEST_F(ConnectionTest, AKeptSocketIsNotTakenForANewProxy) {
  ScriptedServer server({Response(200, "direct"), Response(200, "direct again")});
  ScriptedServer proxy({Response(200, "proxied", "Proxy-Connection: Keep-Alive\r\n")});
  const int32_t connection = Connect(server.Url());
  EXPECT_EQ(Fetch(connection), "direct");
  kroHttpSetProxy(connection, 1, 1, "127.0.0.1", proxy.port());
  EXPECT_EQ(Fetch(connection), "proxied");
  kroHttpSetProxy(connection, 0, 1, "", 0);
  EXPECT_EQ(Fetch(connection), "direct again");
  // A proxy gets the whole URL in the request line, and it must have seen just the one request.
  EXPECT_THAT(proxy.requests(), ElementsAre(StartsWith("GET " + server.Url())));
}

TEST_F(ConnectionTest, AFailedLookupIsTheProxysFailureIfThereIsOne) {
  // The device has no name server, and its network settings have no proxy.
  template_ = kroHttpCreateTemplate(context_, "abc", KRO_HTTP_VERSION_1_1, 1);
  EXPECT_EQ(Send(NewGet(Connect("http://h.test"))), 0x80436002);
  kroHttpSetProxy(template_, 1, 1, "proxy.test", 3128);
  // The target is a numeric address, so proxy.test is the only name to look up. Send then blames
  // the proxy, and the lookup's own code moves to the last error.
  const int32_t request = NewGet(Connect("http://127.0.0.1"));
  EXPECT_EQ(Send(request), 0x80431084);
  EXPECT_EQ(LastError(request), 0x80436002);
}

// The holder is a request whose long body is still unread, so the connection is busy. Others that
// are refused, aborted or deleted meanwhile must not harm that body.
TEST_F(ConnectionTest, NothingThatHappensToOthersDisturbsTheHolder) {
  const std::string text = Letters(100'000);
  ScriptedServer server({Response(200, "first"), Response(200, text), Response(200, "last")});
  const int32_t before = BytesInUse(context_);
  const int32_t connection = Connect(server.Url());
  const int32_t ended = NewGet(connection);
  ASSERT_EQ(Send(ended), 0u);
  EXPECT_EQ(Body(ended), "first");
  // Requests made from here on inherit this wait of 50 ms for the connection. It has to be set
  // before the holder sends, since the busy connection refuses changes, as the call to
  // kroHttpSetAutoRedirect shows.
  kroHttpSetConnectTimeOut(connection, 50'000);
  const int32_t holder = NewGet(connection);
  ASSERT_EQ(Send(holder), 0u);

  const int32_t unsent = NewGet(connection);
  const int32_t impatient = NewGet(connection);
  EXPECT_EQ(Send(impatient), 0x80431021);
  const int32_t non_blocking = NewGet(connection);
  // With ten minutes to wait, only the non-blocking mode can make this Send return at once.
  kroHttpSetConnectTimeOut(non_blocking, 600'000'000);
  kroHttpSetNonblock(non_blocking, 1);
  EXPECT_EQ(Send(non_blocking), 0x80431021);
  EXPECT_EQ(Code(kroHttpSetAutoRedirect(connection, 0)), 0x80431021);
  for (const int32_t other : {ended, unsent, impatient, non_blocking}) {
    EXPECT_EQ(kroHttpAbortRequest(other), 0);
    EXPECT_EQ(kroHttpDeleteRequest(other), 0);
  }

  const int32_t patient = NewGet(connection);
  // Replaces the inherited 50 ms, which could pass before the holder's body is read.
  kroHttpSetConnectTimeOut(patient, 20'000'000);
  // Send blocks until the holder is done, so it needs a thread of its own while this one reads the
  // body.
  auto sent = std::async(std::launch::async, [&] { return Send(patient); });
  // EXPECT_EQ would print both long texts on a failure.
  EXPECT_TRUE(Body(holder) == text);
  EXPECT_EQ(sent.get(), 0u);
  EXPECT_EQ(Body(patient), "last");
  EXPECT_EQ(server.connections(), 1);

  // The requests keep the deleted connection's socket open until the last of them is gone. Then
  // the pool must be back at its level from before the connection.
  kroHttpDeleteConnection(connection);
  kroHttpDeleteRequest(holder);
  EXPECT_EQ(OpenSockets(), 1);
  kroHttpDeleteRequest(patient);
  EXPECT_EQ(OpenSockets(), 0);
  EXPECT_EQ(BytesInUse(context_), before);
}

TEST_F(ConnectionTest, AForcedAbortCostsTheIdleSocketButNotTheConnection) {
  ScriptedServer server({Response(200), Response(200, "next")});
  const int32_t connection = Connect(server.Url());
  const int32_t request = NewGet(connection);
  ASSERT_EQ(Send(request), 0u);
  // The response is complete, so a plain abort has nothing to stop: the socket stays reusable and
  // the body can still be read. The forced one closes the socket even now, and the next request
  // opens a second.
  EXPECT_EQ(kroHttpAbortRequest(request), 0);
  EXPECT_TRUE(IsReusable(connection));
  EXPECT_EQ(Body(request), "");
  EXPECT_EQ(kroHttpAbortRequestForce(request), 0);
  EXPECT_FALSE(IsReusable(connection));
  EXPECT_EQ(Fetch(connection), "next");
  EXPECT_EQ(server.connections(), 2);
}

// The policy is inherited from the template, while the priority is set after Send, when the socket
// already exists. The unread body keeps the socket with the request, whose statistics give its
// handle.
TEST_F(ConnectionTest, APriorityReachesTheSocketAtOnce) {
  ScriptedServer server({Response(200, "unread")});
  kroHttpSetPolicyOption(template_, 3);
  const int32_t request = NewGet(Connect(server.Url()));
  ASSERT_EQ(Send(request), 0u);
  EXPECT_EQ(kroHttpSetPriorityOption(request, 7), 0);
  KroHttpRequestStat stat;
  ASSERT_EQ(kroHttpDbgGetRequestStat(request, &stat), 0);
  KroNetSockInfo info;
  ASSERT_EQ(kroNetGetSockInfo(stat.socket, &info, 1, 0), 1);
  EXPECT_EQ(info.policy, 3);
  EXPECT_EQ(info.priority, 7);
}

// The credentials in the URL answer the challenge and end up in a cache in the context's pool.
// Deleting the request and its connection leaves the entry there, and the flush can free it only
// because no request holds it any more.
TEST_F(ConnectionTest, ADeletedRequestLetsGoOfItsCredentials) {
  const std::string challenge = Response(401, "", "WWW-Authenticate: Basic realm=\"r\"\r\n");
  ScriptedServer server({challenge, "", "", challenge});
  const int32_t before = BytesInUse(context_);
  const int32_t connection = Connect("http://u:p@" + server.host());
  const int32_t request = NewGet(connection);
  EXPECT_EQ(Send(request), 0x80431064);
  kroHttpDeleteRequest(request);
  kroHttpDeleteConnection(connection);
  EXPECT_GT(BytesInUse(context_), before);
  EXPECT_EQ(kroHttpAuthCacheFlush(context_), 0);  // keeps the entries that requests hold
  EXPECT_EQ(BytesInUse(context_), before);

  // This request still holds its entry when the context ends.
  EXPECT_EQ(Send(NewGet(Connect("http://u:p@" + server.host()))), 0x80431064);
  // Each of the two sends makes three requests: one that is challenged, one with credentials that
  // is swallowed, and its single repeat.
  EXPECT_EQ(server.requests().size(), 6u);
}

}  // namespace
