/*
 * Drives http::Exchange against scripted servers, from opening a request through sending it to
 * reading its body in pieces. The tests pin down which code ends an exchange: the caller's own for
 * a long body or a refused piece, the library's for a time-out, a forbidden scheme or an abort.
 * Time limits are set on the template before the request is made, since requests inherit them.
 */
#include "http/client/exchange.h"

#include <future>

#include "http/client/client_fixture.h"
#include "platform/net/wait_limit.h"

namespace {

using namespace std::chrono_literals;

// In microseconds. The 31 minutes that a test lets pass are just beyond it.
constexpr uint32_t kHalfAnHour = 1'800'000'000;

class ExchangeTest : public ClientTest {
 protected:
  // Makes a GET request and reads the whole answer into `body_`.
  int32_t Get(http::Exchange& exchange, const std::string& url, uint64_t limit = 100'000) {
    // One exchange may be opened again and again, but `body_` is not cleared in between.
    int32_t result = exchange.Open(template_, KRO_HTTP_METHOD_GET, url.c_str(), 0, true);
    if (result >= 0) result = exchange.Send();
    // So small that a body comes in several pieces, and that "stop it" begins with the piece
    // "stop", which makes `take` return -5.
    char buffer[4];
    const auto take = [&](std::string_view piece) {
      body_ += piece;
      return piece.starts_with("stop") ? -5 : 0;
    };
    // ReadBody returns -7 if the body is longer than the limit.
    return result < 0 ? result : exchange.ReadBody(buffer, {limit, -7}, take);
  }

  std::string body_;
};

TEST_F(ExchangeTest, GivesTheBodyInPiecesUpToItsLimit) {
  ScriptedServer server{Response(200, "0123456789"), Response(200, "0123456789a"),
                        Response(200, "stop it")};
  http::Exchange exchange;
  // Ten bytes just fit the limit of 10. The next body has eleven and fails with -7, and the third
  // fits but is ended by the callback's -5.
  EXPECT_EQ(Get(exchange, server.Url(), 10), 0);
  EXPECT_EQ(body_, "0123456789");
  std::string_view length;
  EXPECT_EQ(exchange.GetField("content-length", &length), 0);
  EXPECT_EQ(length, "10");

  EXPECT_EQ(Get(exchange, server.Url(), 10), -7);
  EXPECT_EQ(Get(exchange, server.Url(), 10), -5);

  EXPECT_EQ(Code(Get(exchange, "ftp://localhost/")), 0x80431061);
  // A failed Open leaves no request behind, not even the one from the call before.
  EXPECT_EQ(exchange.id(), 0);
}

// A server that sends a byte now and then, so that no other time-out ever passes.
struct Trickle {
  // Names the test instance, so it may hold only letters and digits.
  const char* phase;
  std::string_view begin;
  std::string_view then;  // again and again
  const char* scheme = "http";
};

class TricklingServerTest : public ExchangeTest, public testing::WithParamInterface<Trickle> {};

// The server sends `begin` and then the bytes of `then` in a circle, one about every millisecond,
// until the client closes. Data keeps coming, so only the limit on the whole exchange can end the
// call.
TEST_P(TricklingServerTest, EndsWithTheTimeOfTheExchange) {
  const Trickle& trickle = GetParam();
  std::atomic<int> sent = 0;
  ScriptedServer server([&](Peer& peer) {
    // A TLS client opens with a handshake, not with a header that could be read here.
    if (trickle.scheme == std::string_view("http")) peer.ReadHeader();
    peer.Send(trickle.begin);
    while (peer.Send(trickle.then.substr(sent++ % trickle.then.size(), 1))) {
      std::this_thread::sleep_for(1ms);
    }
  });
  kroHttpSetExchangeTimeOut(template_, kHalfAnHour);
  http::Exchange exchange;
  const std::string url = trickle.scheme + server.Url().substr(4);
  // Declared last, because its destructor waits for the thread, which uses the exchange and the
  // URL.
  auto result = std::async(std::launch::async, [&] { return Get(exchange, url); });
  // More than 20 bytes sent show that the exchange is under way. It must still be waiting before
  // the clock is moved.
  ASSERT_TRUE(Eventually([&] { return sent > 20; }));
  EXPECT_EQ(result.wait_for(0s), std::future_status::timeout);
  platform::WaitLimit::PassTime(31min);
  EXPECT_EQ(static_cast<uint32_t>(result.get()), 0x80431068);
}

// The handshake's text needs an explicit length, as it contains zero bytes that would otherwise
// end it.
INSTANTIATE_TEST_SUITE_P(
    Phases, TricklingServerTest,
    testing::Values(Trickle{"Handshake",
                            std::string_view("\x16\x03\x03\x40\x00\x02\x00\x3f\xfc", 9), "\x03",
                            "https"},
                    Trickle{"InterimAnswers", "", "HTTP/1.1 100 X\r\nA: long line to come\r\n\r\n"},
                    Trickle{"Header", "HTTP/1.1 200 X\r\nA: ", "a"},
                    Trickle{"RedirectsBody",
                            "HTTP/1.1 302 X\r\nLocation: /there\r\nContent-Length: 100000\r\n\r\n",
                            "b"},
                    Trickle{"Body", "HTTP/1.1 200 X\r\nContent-Length: 100000\r\n\r\n0123", "b"}),
    [](const auto& test) { return test.param.phase; });

TEST_F(ExchangeTest, ItsTimeCoversTheWaitForAFreeConnection) {
  ScriptedServer server([](Peer& peer) { peer.ReadToEnd(); });
  kroHttpSetExchangeTimeOut(template_, 200'000);
  const int32_t connection = Connect(server.Url());
  http::Exchange holder;
  ASSERT_EQ(holder.Adopt(NewPost(connection, 5), 0), 0);
  // Only one of the five announced bytes is sent, so the holder keeps the connection.
  ASSERT_EQ(holder.Send("1", 1), 0);

  http::Exchange second;
  ASSERT_EQ(second.Adopt(NewGet(connection), 0), 0);
  // Over an hour, so that only the exchange's limit of 200 ms can end the wait.
  kroHttpSetConnectTimeOut(second.id(), UINT32_MAX);
  EXPECT_EQ(static_cast<uint32_t>(second.Send()), 0x80431068);
}

// At a byte per millisecond the redirect's body would take at least 100 seconds, with no long
// pause in it. The client must give it up and fetch /there over a second connection, and none of
// the b's may reach `body_`.
TEST_F(ExchangeTest, ARedirectsSlowBodyCostsOnlyItsSocket) {
  ScriptedServer server([](Peer& peer) {
    peer.ReadHeader();
    if (peer.number() == 1) return void(peer.Send(Response(200, "there")));
    peer.Send("HTTP/1.1 302 X\r\nLocation: /there\r\nContent-Length: 100000\r\n\r\n");
    while (peer.Send("b")) std::this_thread::sleep_for(1ms);
  });
  kroHttpSetRecvTimeOut(template_, 100'000);
  http::Exchange exchange;
  EXPECT_EQ(Get(exchange, server.Url()), 0);
  EXPECT_EQ(body_, "there");
}

TEST_F(ExchangeTest, StaysOnHttpsWhenToldTo) {
  ScriptedServer plain{Response(200, "secret")};
  kroHttpSetHttpsOnly(template_, 1);
  http::Exchange exchange;
  EXPECT_EQ(static_cast<uint32_t>(Get(exchange, plain.Url())), 0x80431061);
  // The refusal has to come before a connection is made, not after.
  EXPECT_EQ(plain.connections(), 0);
}

// The abort comes before there is a request, and the first failed Get doesn't use it up: the
// second fails in the same way, and the server is never contacted.
TEST_F(ExchangeTest, AnAbortHoldsForWhateverIsOpenedLater) {
  ScriptedServer server{Response(200, "one")};
  http::Exchange exchange;
  exchange.Abort();
  EXPECT_EQ(static_cast<uint32_t>(Get(exchange, server.Url())), 0x80431080);
  EXPECT_EQ(static_cast<uint32_t>(Get(exchange, server.Url())), 0x80431080);
  EXPECT_EQ(server.connections(), 0);
}

}  // namespace
