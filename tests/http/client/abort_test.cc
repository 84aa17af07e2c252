// Every place where a call waits, and every way to end the wait.

#include <functional>
#include <future>

#include "base/descriptor.h"
#include "http/client/client_fixture.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

// A port whose queue of connections is full, so that nobody who connects gets an answer.
class DeafPort {
 public:
  DeafPort() {
    // The port stays 0, so the system picks a free one, which getsockname reads back for the URL.
    sockaddr_in address = {};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    auto* const name = reinterpret_cast<sockaddr*>(&address);
    socklen_t size = sizeof address;
    EXPECT_EQ(bind(listener_.get(), name, size), 0);
    // Even with a length of 0 the queue takes one connection. The filler is that one, and since
    // nobody accepts it, the next attempt to connect gets no answer.
    EXPECT_EQ(listen(listener_.get(), 0), 0);
    getsockname(listener_.get(), name, &size);
    EXPECT_EQ(connect(filler_.get(), name, size), 0);
    url_ = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port));
  }
  const std::string& url() const { return url_; }

 private:
  const base::Descriptor listener_{socket(AF_INET, SOCK_STREAM, 0)};
  const base::Descriptor filler_{socket(AF_INET, SOCK_STREAM, 0)};
  std::string url_;
};

// The order matters: Stall compares with >= to tell how far the exchange gets, and kPlaceNames is
// indexed by these values.
enum Place : int { kConnect, kHandshake, kUpload, kHeader, kBody, kPackedBody, kSkippedBody };
constexpr const char* kPlaceNames[] = {"Connect", "Handshake",  "Upload",     "Header",
                                       "Body",    "PackedBody", "SkippedBody"};

class WaitingTest : public ClientTest, public testing::WithParamInterface<int> {
 protected:
  // The body of a destructor runs before the members are destroyed, so a Stall that waits for
  // over_ is released while server_ still exists.
  ~WaitingTest() override { test_over_.set_value(); }

  // Creates a request whose Finish waits forever, in the place that the test is about.
  int32_t NewRequest() {
    // The first two places are chosen by the URL alone. For kHandshake the client speaks TLS to a
    // server that reads and sends nothing back. The other places depend on what Stall does.
    const std::string url = GetParam() == kConnect     ? deaf_.url()
                            : GetParam() == kHandshake ? "https://" + server_.host()
                                                       : server_.Url();
    const int32_t connection = Connect(url);
    const int32_t request = NewPost(connection, upload_.size());
    // The request must go on working without its connection's id, and the tests then have just the
    // request to clean up.
    kroHttpDeleteConnection(connection);
    return request;
  }

  // Sends the request and reads once. Returns the result of the read, or the failure of the send.
  uint32_t Finish(int32_t request) {
    char room[100];
    const uint32_t sent = Send(request, upload_);
    // Counted between the send and the read, so that IsInPlace can tell a thread that waits in the
    // read from one that is still sending.
    if (sent == 0) ++reads_;
    return sent != 0 ? sent : kroHttpReadData(request, room, sizeof room);
  }

  void Stall(Peer& peer) {
    // Nothing is read here, so the 32 MiB of upload_ fill the buffers of the sockets and the
    // client's send blocks.
    if (GetParam() == kUpload) return over_.wait();
    if (GetParam() >= kHeader) peer.ReadRequest();
    const std::string text = Letters(50);
    const std::string response = GetParam() == kPackedBody ? ChunkedResponse(Gzip(text), kGzipLine)
                                 : GetParam() == kSkippedBody
                                     ? Response(302, text, "Location: /\r\n")
                                     : Response(200, text);
    // The last 20 bytes are held back, so the client gets into the body but can't finish it. For
    // kHeader nothing is sent at all.
    if (GetParam() >= kBody) peer.Send(response.substr(0, response.size() - 20));
    // Keeps the connection open until the client closes it; if the server closed first, the wait
    // would end for the wrong reason.
    peer.ReadToEnd();
  }

  bool IsInPlace(int round) {
    // A thread may also block for a moment while it sends. For these two places the count of reads
    // must therefore have passed the round: reads_ grows by one a round, so round 0 needs at least
    // 1. In the other places the call that waits is the send itself.
    const bool in_read = GetParam() == kBody || GetParam() == kPackedBody;
    return Eventually([&] { return (!in_read || reads_ > round) && IsBlocked(); });
  }

  const std::string upload_ = std::string(GetParam() == kUpload ? 32 << 20 : 1, 'u');
  std::promise<void> test_over_;
  const std::shared_future<void> over_ = test_over_.get_future();
  std::atomic<int> reads_ = 0;
  const DeafPort deaf_;
  // Declared last and so destroyed first, because its callback uses the members above.
  ScriptedServer server_{[this](Peer& peer) { Stall(peer); }};
};

TEST_P(WaitingTest, EndsWithItsTimeOut) {
  if (GetParam() == kSkippedBody) return;  // it only costs the socket: exchange_test.cc
  const int32_t request = NewRequest();
  // The handshake counts as receiving, like the header and the body.
  const auto set = GetParam() == kConnect  ? kroHttpSetConnectTimeOut
                   : GetParam() == kUpload ? kroHttpSetSendTimeOut
                                           : kroHttpSetRecvTimeOut;
  // The time-out for sending restarts if some bytes were sent during it, so it must be shorter.
  const auto timeout = GetParam() == kUpload ? 100'000us : 1'000'000us;
  ASSERT_EQ(set(request, timeout.count()), 0);
  const auto start = Clock::now();
  EXPECT_EQ(Finish(request), 0x80431068);
  const auto took = Clock::now() - start;
  EXPECT_GE(took, timeout);
  // Less than twice the 1 s of most places, so a time-out that was waited for twice would be
  // noticed.
  EXPECT_LT(took, 1900ms);
  // The failure stays with the request, and later calls report it again.
  EXPECT_EQ(Status(request), 0x80431068);
  EXPECT_EQ(OpenSockets(), 0);
}

TEST_P(WaitingTest, EndsByAbortDeleteOrTheContextsEnd) {
  // Ending the context must come last, because the rounds before it still create requests in it.
  const std::function<int32_t(int32_t)> ways[] = {kroHttpAbortRequest, kroHttpDeleteRequest,
                                                  [&](int32_t) { return kroHttpTerm(context_); }};
  int round = 0;
  for (const auto& end : ways) {
    const int32_t request = NewRequest();
    auto finished = std::async(std::launch::async, [&] { return Finish(request); });
    // Without this the end could come before the wait, which is the subject of the next test.
    ASSERT_TRUE(IsInPlace(round++));
    EXPECT_EQ(end(request), 0);
    EXPECT_EQ(finished.wait_for(2s), std::future_status::ready);
    EXPECT_EQ(finished.get(), 0x80431080);
    EXPECT_EQ(OpenSockets(), 0);
  }
}

TEST_P(WaitingTest, NoAbortOrDeleteIsLostOnTheWayThere) {
  const int32_t before = BytesInUse(context_);
  for (int round = 0; round < 50; ++round) {
    const int32_t request = NewRequest();
    std::atomic<bool> started = false;
    auto finished = std::async(std::launch::async, [&] {
      started = true;
      return Finish(request);
    });
    while (!started) std::this_thread::yield();
    // Spins for 0 to 490 µs, a little longer in each round, so that the abort or delete meets the
    // call at a different point on its way.
    for (const auto until = Clock::now() + round * 10us; Clock::now() < until;) continue;
    EXPECT_EQ(round % 2 == 0 ? kroHttpAbortRequest(request) : kroHttpDeleteRequest(request), 0);
    ASSERT_EQ(finished.wait_for(10s), std::future_status::ready) << round;
    // The second code is the one for an unknown id. It comes when the delete is done before a call
    // of Finish has looked the request up.
    EXPECT_THAT(finished.get(), testing::AnyOf(0x80431080, 0x80431100));
    // An aborted request still exists and holds memory, which would upset the count below. After a
    // delete this call changes nothing, so its result is ignored.
    kroHttpDeleteRequest(request);
  }
  EXPECT_EQ(BytesInUse(context_), before);
  EXPECT_EQ(OpenSockets(), 0);
}

// The range is taken from the names, so a new place needs both an enumerator and a name.
INSTANTIATE_TEST_SUITE_P(In, WaitingTest, testing::Range<int>(0, std::size(kPlaceNames)),
                         [](const auto& place) { return kPlaceNames[place.param]; });

using AbortTest = ClientTest;

TEST_F(AbortTest, EndsTheWaitForABusyConnection) {
  ScriptedServer server({Response(200, "whole")});
  const int32_t connection = Connect(server.Url());
  const int32_t holder = NewGet(connection);
  // The body is left unread, which keeps the connection busy for the waiter.
  ASSERT_EQ(Send(holder), 0u);
  const int32_t waiter = NewGet(connection);
  auto sent = std::async(std::launch::async, [&] { return Send(waiter); });
  EXPECT_TRUE(AwaitTimedWait(20s));  // within the connect time-out of 30 s
  EXPECT_EQ(kroHttpAbortRequest(waiter), 0);
  EXPECT_EQ(sent.wait_for(2s), std::future_status::ready);
  EXPECT_EQ(sent.get(), 0x80431080);
  // The abort must not harm the request that has the connection.
  EXPECT_EQ(Body(holder), "whole");
}

TEST_F(AbortTest, EndsACallThatAServerKeepsBusy) {
  const std::string chunked = "Transfer-Encoding: chunked\r\n\r\n";
  // Endless interim responses, an endless body of a redirect that the client skips, and an endless
  // trailer. Bytes keep coming, so no time-out for receiving would end these calls.
  const std::pair<std::string, std::string> floods[] = {
      {"", "HTTP/1.1 100 Continue\r\n\r\n"},
      {"HTTP/1.1 302 X\r\nLocation: /\r\n" + chunked, "1\r\na\r\n"},
      {"HTTP/1.1 200 OK\r\n" + chunked + "0\r\n", "Trailer: a\r\n"},
  };
  for (const auto& flood : floods) {
    std::atomic<int> sent = 0;
    ScriptedServer server([&](Peer& peer) {
      peer.ReadRequest();
      peer.Send(flood.first);
      // Slowly, because the client gives up by itself after too many of these.
      for (; peer.Send(flood.second); ++sent)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    });
    const int32_t request = NewGet(Connect(server.Url()));
    auto finished = std::async(std::launch::async, [&] {
      std::string body;
      const uint32_t result = Send(request);
      return result != 0 ? result : Read(request, body);
    });
    // More than two pieces must have gone out, so that the abort meets a client that is already
    // busy with the flood.
    EXPECT_TRUE(Eventually([&] { return sent > 2; }));
    EXPECT_EQ(kroHttpAbortRequest(request), 0);
    EXPECT_EQ(finished.get(), 0x80431080) << flood.second;
  }
}

TEST_F(AbortTest, FollowsARequestToAnotherServer) {
  std::promise<void> asked;
  ScriptedServer silent([&](Peer& peer) {
    peer.ReadRequest();
    asked.set_value();
    peer.ReadToEnd();
  });
  ScriptedServer first(
      {Response(302, "", "Location: " + silent.Url() + "\r\n"), Response(200, "on")});
  const int32_t connection = Connect(first.Url());
  const int32_t request = NewGet(connection);
  auto sent = std::async(std::launch::async, [&] { return Send(request); });
  asked.get_future().wait();
  EXPECT_EQ(kroHttpAbortRequest(request), 0);
  EXPECT_EQ(sent.get(), 0x80431080);
  EXPECT_EQ(Fetch(connection), "on");
  // The abort closed the connection to the silent server and not the one to the first, which also
  // carried the second request.
  EXPECT_EQ(first.connections(), 1);
}

TEST_F(AbortTest, EndsARequestThatNoCallRunsOn) {
  for (const auto abort : {kroHttpAbortRequest, kroHttpAbortRequestForce}) {
    ScriptedServer server([](Peer& peer) { peer.ReadToEnd(); });
    const int32_t connection = Connect(server.Url());
    const int32_t unsent = NewPost(connection, 4);
    EXPECT_EQ(abort(unsent), 0);
    // The abort is remembered by the request, so the send fails before it connects.
    EXPECT_EQ(Send(unsent, "abcd"), 0x80431080);
    EXPECT_EQ(server.connections(), 0);

    const int32_t begun = NewPost(connection, 4);
    // Half of the announced 4 bytes are sent, so here the abort has an open socket to close.
    ASSERT_EQ(Send(begun, "ab"), 0u);
    EXPECT_EQ(abort(begun), 0);
    EXPECT_EQ(Send(begun, "cd"), 0x80431080);
    EXPECT_EQ(OpenSockets(), 0);
  }
}

// While a request moves from one connection to the next, it has none that could be aborted.
TEST_F(AbortTest, IsNotLostWhileTheRequestFollowsRedirects) {
  ScriptedServer silent([](Peer& peer) { peer.ReadToEnd(); });
  ScriptedServer second([&](Peer& peer) {
    peer.ReadRequest();
    peer.Send(Response(302, "", "Location: " + silent.Url() + "\r\n"));
  });
  ScriptedServer first([&](Peer& peer) {
    peer.ReadRequest();
    peer.Send(Response(302, "", "Location: " + second.Url() + "\r\n"));
  });
  for (int round = 0; round < 100; ++round) {
    const int32_t connection = Connect(first.Url());
    const int32_t request = NewGet(connection);
    kroHttpDeleteConnection(connection);
    const auto abort = round % 2 == 0 ? kroHttpAbortRequest : kroHttpAbortRequestForce;
    auto sent = std::async(std::launch::async, [&] { return Send(request); });
    // Waits 0 to 1980 µs, so that over the rounds the abort falls into different stages of the two
    // redirects.
    for (const auto until = Clock::now() + round * 20us; Clock::now() < until;) continue;
    EXPECT_EQ(abort(request), 0);
    ASSERT_EQ(sent.wait_for(10s), std::future_status::ready) << round;
    // The last server stays silent, so a lost abort would leave the send waiting, and the wait
    // above would fail.
    EXPECT_EQ(sent.get(), 0x80431080) << round;
    kroHttpDeleteRequest(request);
  }
}

TEST_F(AbortTest, ACallbackMayDeleteItsRequest) {
  ScriptedServer server({Response(302, "", "Location: /b\r\n"), Response(200)});
  const int32_t request = NewGet(Connect(server.Url()));
  kroHttpSetRedirectCallback(
      request,
      [](int32_t id, int32_t, int32_t*, const char*, void*) { return kroHttpDeleteRequest(id); },
      nullptr);
  EXPECT_EQ(Send(request), 0x80431080);
  // The second response is left over: the redirect to /b was not followed once its request was
  // gone.
  EXPECT_EQ(server.requests().size(), 1u);
}

}  // namespace
