// Requests that never wait, and the epoll handle with which one thread waits for all of them.

#include <future>
#include <semaphore>

#include "http/client/client_fixture.h"

namespace {

using namespace std::chrono_literals;

constexpr uint32_t kWouldBlock = 0x80431082;

class NonBlockingTest : public ClientTest {
 protected:
  NonBlockingTest() {
    EXPECT_EQ(kroHttpCreateEpoll(context_, &handle_), 0);
    kroHttpSetNonblock(template_, 1);
    EXPECT_EQ(kroHttpSetEpoll(template_, handle_, this), 0);
  }

  KroHttpNBEvent Await(int32_t request) {
    KroHttpNBEvent event = {};
    EXPECT_EQ(kroHttpWaitRequest(handle_, &event, 1, 60'000'000), 1);
    EXPECT_EQ(event.id, request);
    EXPECT_EQ(event.userArg, this);
    return event;
  }
  bool IsQuiet() {
    KroHttpNBEvent event;
    return kroHttpWaitRequest(handle_, &event, 1, 20'000) == 0;
  }

  uint32_t SendAll(int32_t request, std::string_view piece = {}) {
    uint32_t result;
    while ((result = Send(request, piece)) == kWouldBlock && !HasFailure()) Await(request);
    return result;
  }

  // One small read for each event, so that most bytes have long left the socket.
  std::string ReadByEvents(int32_t request, size_t size) {
    std::string body;
    while (body.size() < size && !HasFailure()) {
      const KroHttpNBEvent event = Await(request);
      EXPECT_EQ(event.events, KRO_HTTP_NB_EVENT_IN);
      EXPECT_EQ(event.status, KRO_HTTP_NB_STATUS_RESPONSE | KRO_HTTP_NB_STATUS_BODY);
      char piece[100];
      const int32_t count = kroHttpReadData(request, piece, sizeof piece);
      if (Code(count) == kWouldBlock) continue;
      EXPECT_GT(count, 0);
      body.append(piece, std::max(count, 0));
    }
    return body;
  }

  KroHttpEpollHandle handle_ = nullptr;
};

TEST_F(NonBlockingTest, ALargeUploadGoesOnWhereItStopped) {
  std::string text = Letters(4099);
  while (text.size() < 8 << 20) text += text;
  text.resize(8 << 20);
  for (const bool chunked : {false, true}) {
    std::binary_semaphore may_read(0);
    ScriptedServer server([&](Peer& peer) {
      may_read.acquire();
      const bool whole = peer.ReadRequest().ends_with(
          chunked ? "\r\n\r\n800000\r\n" + text + "\r\n0\r\n\r\n" : "\r\n\r\n" + text);
      peer.Send(Response(whole ? 201 : 400, "", "Connection: close\r\n"));
    });
    const int32_t request = NewPost(
        kroHttpCreateConnection(template_, "localhost", "http", server.port(), 1), text.size());
    kroHttpSetChunkedTransferEnabled(request, chunked);
    do {
      EXPECT_EQ(Send(request, text), kWouldBlock);
    } while (!IsQuiet());
    may_read.release();
    const KroHttpNBEvent event = Await(request);
    EXPECT_EQ(event.events, KRO_HTTP_NB_EVENT_OUT);
    EXPECT_EQ(event.status, KRO_HTTP_NB_STATUS_RUNNING);
    EXPECT_EQ(SendAll(request, text), 0u);
    if (chunked) {
      EXPECT_EQ(SendAll(request), 0u);
    }
    EXPECT_EQ(Status(request), 201u);
  }
}

TEST_F(NonBlockingTest, BytesThatHaveLeftTheSocketAreReportedToo) {
  const std::string text(1000, 'z');
  for (const std::string& response :
       {Response(200, text), ChunkedResponse(text), Response(200, Gzip(text), kGzipLine)}) {
    ScriptedServer server({response});
    const int32_t request = NewGet(Connect(server.Url()));
    ASSERT_EQ(SendAll(request), 0u);
    EXPECT_EQ(ReadByEvents(request, text.size()), text);
    EXPECT_EQ(Body(request), "");
    EXPECT_TRUE(IsQuiet());
  }
}

TEST_F(NonBlockingTest, AChallengeWhoseBodyIsLateIsAnsweredOnce) {
  std::binary_semaphore may_finish(0);
  ScriptedServer server([&](Peer& peer) {
    peer.ReadRequest();
    peer.Send(
        "HTTP/1.1 401 X\r\nWWW-Authenticate: Basic realm=\"r\"\r\nContent-Length: 2\r\n\r\n1");
    may_finish.acquire();
    peer.Send("2");
    peer.Send(Response(peer.ReadRequest().find("Basic dTpw") != std::string::npos ? 200 : 403));
  });
  const int32_t request = NewGet(Connect(server.Url()));
  int asked = 0;
  const auto answer = [](int32_t, KroHttpAuthType, const char*, char* username, char* password,
                         int32_t, uint8_t**, uint32_t*, int32_t*, void* count) {
    ++*static_cast<int*>(count);
    *username = 'u';
    *password = 'p';
    return 0;
  };
  kroHttpSetAuthInfoCallback(request, answer, &asked);
  while (Send(request) == kWouldBlock && asked == 0) Await(request);
  EXPECT_EQ(Send(request), kWouldBlock);
  may_finish.release();
  EXPECT_EQ(SendAll(request), 0u);
  EXPECT_EQ(Status(request), 200u);
  EXPECT_EQ(asked, 1);
}

TEST_F(NonBlockingTest, FailuresAndAbortsAreReported) {
  std::string nobody;
  {
    ScriptedServer gone({""});
    nobody = gone.Url();
  }
  EXPECT_EQ(SendAll(NewGet(Connect(nobody))), 0x8041013d);

  ScriptedServer server({"HTTP/1.1 200 OK\r\n\r\n"});
  const int32_t request = NewGet(Connect(server.Url()));
  ASSERT_EQ(SendAll(request), 0u);
  EXPECT_TRUE(IsQuiet());
  kroHttpAbortRequest(request);
  const KroHttpNBEvent event = Await(request);
  EXPECT_EQ(event.events, KRO_HTTP_NB_EVENT_HUP);
  EXPECT_EQ(event.status, KRO_HTTP_NB_STATUS_ERROR);
  std::string body;
  EXPECT_EQ(Read(request, body), 0x80431080);
  EXPECT_TRUE(IsQuiet());
}

TEST_F(NonBlockingTest, TheWaitClosesAnIdleSocketThatTheServerHasClosed) {
  ScriptedServer server([](Peer& peer) {
    peer.ReadRequest();
    peer.Send(Response(200));
  });
  ASSERT_EQ(SendAll(NewGet(Connect(server.Url()))), 0u);
  EXPECT_EQ(OpenSockets(), 2);
  EXPECT_TRUE(Eventually([&] { return IsQuiet() && OpenSockets() == 1; }));
}

TEST_F(NonBlockingTest, RequestsLeaveNothingInAHandleAndOutliveIt) {
  ScriptedServer server({Response(200, "a"), Response(200, "b"), Response(200, "c")});
  const int32_t connection = Connect(server.Url());
  const int32_t before = BytesInUse(context_);
  int32_t request = NewGet(connection);
  ASSERT_EQ(SendAll(request), 0u);
  EXPECT_EQ(kroHttpUnsetEpoll(request), 0);
  EXPECT_TRUE(IsQuiet());
  EXPECT_EQ(kroHttpSetEpoll(request, handle_, this), 0);
  Await(request);
  kroHttpDeleteRequest(request);
  EXPECT_TRUE(IsQuiet());
  EXPECT_EQ(BytesInUse(context_), before);

  request = NewGet(connection);
  ASSERT_EQ(SendAll(request), 0u);
  EXPECT_EQ(ReadByEvents(request, 1), "b");
  KroHttpEpollHandle stored = nullptr;
  void* argument = nullptr;
  EXPECT_EQ(kroHttpGetEpoll(request, &stored, &argument), 0);
  EXPECT_EQ(stored, handle_);
  EXPECT_EQ(argument, this);

  EXPECT_EQ(kroHttpDestroyEpoll(context_, handle_), 0);
  EXPECT_EQ(Code(kroHttpSetEpoll(request, handle_, this)), 0x804311fe);
  kroHttpSetNonblock(connection, 0);
  EXPECT_EQ(Fetch(connection), "c");
  EXPECT_EQ(server.connections(), 2);
}

TEST_F(NonBlockingTest, AWaitEndsWithAnAbortOrWithItsHandle) {
  const auto wait = [&] {
    KroHttpNBEvent event;
    return kroHttpWaitRequest(handle_, &event, 1, -1);
  };
  auto waited = std::async(std::launch::async, wait);
  EXPECT_TRUE(Eventually(IsBlocked));
  EXPECT_EQ(kroHttpAbortWaitRequest(handle_), 0);
  EXPECT_LT(waited.get(), 0);
  EXPECT_EQ(Code(wait()), 0x80431080);

  ASSERT_EQ(kroHttpCreateEpoll(context_, &handle_), 0);
  waited = std::async(std::launch::async, wait);
  EXPECT_TRUE(Eventually(IsBlocked));
  EXPECT_EQ(kroHttpTerm(context_), 0);
  EXPECT_LT(waited.get(), 0);
}

}  // namespace
