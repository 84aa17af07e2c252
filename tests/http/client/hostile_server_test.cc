// Servers that damage a body, hold it back, or never stop.
#include <future>

#include "http/client/client_fixture.h"
#include "platform/net/wait_limit.h"

namespace {

using HostileServerTest = ClientTest;

constexpr std::string_view kChunked = "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n";

TEST_F(HostileServerTest, AChunkThatIsLongerThanAnnouncedIsAnError) {
  ScriptedServer server({std::string(kChunked) + "\r\n4\r\nabcdEFGHIJ\r\n0\r\n\r\n"});
  const int32_t request = NewGet(Connect(server.Url()));
  ASSERT_EQ(Send(request), 0u);
  std::string body;
  EXPECT_EQ(Read(request, body), 0x80431064);
}

TEST_F(HostileServerTest, EveryMemberOfAGzipBodyIsDecoded) {
  const std::string members = Gzip("one") + Gzip(Letters(5000)) + Gzip("");
  for (const std::string& response :
       {Response(200, members, kGzipLine), ChunkedResponse(members, kGzipLine)}) {
    ScriptedServer server({response, response});
    const int32_t connection = Connect(server.Url());
    for (const size_t step : {3, 4096}) {
      const int32_t request = NewGet(connection);
      ASSERT_EQ(Send(request), 0u);
      EXPECT_EQ(Body(request, step), "one" + Letters(5000));
    }
    EXPECT_EQ(server.connections(), 1);
  }
}

TEST_F(HostileServerTest, AWholeGzipBodyIsDeliveredWithoutItsLastChunk) {
  std::string response = ChunkedResponse(Gzip("whole"), kGzipLine);
  response.resize(response.rfind("0\r\n\r\n"));
  ScriptedServer server({response, Response(200)});
  kroHttpSetRecvTimeOut(template_, 1'000'000'000);
  EXPECT_EQ(Fetch(Connect(server.Url())), "whole");
  EXPECT_TRUE(Eventually([&] { return server.closed() == 1; }));
}

TEST_F(HostileServerTest, NoServerHoldsASendForEver) {
  const std::string redirect =
      "HTTP/1.1 302 X\r\nLocation: /next\r\nTransfer-Encoding: chunked\r\n\r\n";
  const struct {
    std::string start;
    std::string endless;
    uint32_t result;
  } cases[] = {
      {"", "HTTP/1.1 100 Continue\r\n\r\n", 0x80431064},
      {redirect, "400\r\n" + Letters(0x400) + "\r\n", 0},
      {redirect + "0\r\n", "Trailer: " + Letters(1000) + "\r\n", 0},
  };
  for (const auto& each : cases) {
    ScriptedServer server([&](Peer& peer) {
      if (peer.ReadRequest().starts_with("GET /next")) {
        peer.Send(Response(200));
        return;
      }
      peer.Send(each.start);
      while (peer.Send(each.endless)) continue;
    });
    EXPECT_EQ(Send(NewGet(Connect(server.Url()))), each.result) << each.endless.substr(0, 10);
  }
}

TEST_F(HostileServerTest, TheBodyOfARedirectMayFail) {
  for (const bool reset : {false, true}) {
    ScriptedServer server([&](Peer& peer) {
      const bool moved = peer.ReadRequest().starts_with("GET /next");
      peer.Send(moved ? Response(200)
                      : "HTTP/1.1 302 X\r\nLocation: /next\r\nContent-Length: 9\r\n\r\n");
      if (moved) return;
      const linger at_once = {.l_onoff = reset, .l_linger = 0};
      setsockopt(peer.socket(), SOL_SOCKET, SO_LINGER, &at_once, sizeof at_once);
      if (!reset) peer.ReadToEnd();
    });
    const int32_t request = NewGet(Connect(server.Url()));
    // A silent server must not cost the whole time-out.
    kroHttpSetRecvTimeOut(request, 1'000'000'000);
    EXPECT_EQ(Send(request), 0u);
  }
}

TEST_F(HostileServerTest, GzipWithoutContentHoldsAReadNoLongerThanItsLimit) {
  const std::string member = Gzip("");
  std::string members;
  while (members.size() < 100'000) members += member;
  ScriptedServer server({Response(200, members, kGzipLine)});
  const int32_t request = NewGet(Connect(server.Url()));
  ASSERT_EQ(Send(request), 0u);
  const platform::WaitLimit limit(std::chrono::seconds(0));
  char byte;
  // The members have arrived already, so the read never has to wait.
  EXPECT_EQ(Code(kroHttpReadData(request, &byte, 1)), 0x80431068);
}

TEST_F(HostileServerTest, ASendThatTimesOutIsNotRepeated) {
  std::promise<void> over;
  ScriptedServer server([over = over.get_future().share()](Peer& peer) {
    if (peer.ReadRequest().starts_with("GET")) peer.Send(Response(200));
    over.wait();
  });
  kroHttpSetSendTimeOut(template_, 100'000);
  const int32_t connection = Connect(server.Url());
  Fetch(connection);
  const std::string body(32 << 20, 'x');
  EXPECT_EQ(Code(Send(NewPost(connection, body.size()), body)), Code(http::kTimedOut));
  EXPECT_EQ(server.connections(), 1);
  over.set_value();
}

}  // namespace
