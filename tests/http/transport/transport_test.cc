/*
 * Exercises a transport against a peer socket in the same process: buffering, timeouts, socket
 * options, liveness and aborts. Connect gives a test an accepted connection, while Dial alone
 * leaves the connection in the listener's queue. That queue holds a single unaccepted connection,
 * so one transport that dials first can keep the next one waiting. Failures are part of the
 * transport's state: some last until Close, and an abort lasts until ForgetAbort.
 */
#include <gmock/gmock.h>

#include <barrier>
#include <chrono>

#include "http/transport/transport_fixture.h"

namespace http {
namespace {

using namespace std::chrono_literals;
using testing::AnyOf;
using Clock = std::chrono::steady_clock;
using TransportTest = TransportFixture;

int32_t Option(const Transport& transport, int32_t level, int32_t option) {
  // No test expects -2, so a call that leaves the value unwritten cannot pass for a real option.
  int32_t value = -2;
  uint32_t size = sizeof value;
  EXPECT_EQ(kroNetGetsockopt(transport.status().socket, level, option, &value, &size), 0);
  return value;
}

TEST_F(TransportTest, APeekGathersBytesAndLeavesThem) {
  Connect({.non_blocking = true});
  std::string_view bytes;
  // These 16 bytes fill the buffer exactly. After twelve are read, "abcd" sits at its very end,
  // and a peek at ten bytes works only if the four are moved to make room for six more.
  PeerSends("............abcd");
  EXPECT_EQ(Receive(12), "............");
  EXPECT_EQ(transport_.Peek(bytes, 10), kWouldBlock);
  EXPECT_FALSE(transport_.HasBufferedBytes()) << "a caller woken for these would only spin";
  PeerSends("efghij");
  EXPECT_EQ(transport_.Peek(bytes, 10), 10);
  EXPECT_EQ(bytes, "abcdefghij");
  EXPECT_TRUE(transport_.HasBufferedBytes());
  transport_.Consume(2);
  // Seventeen bytes can never fit into the buffer of 16, so this fails at once instead of waiting.
  EXPECT_EQ(transport_.Peek(bytes, kBufferSize + 1), kBufferTooSmall);

  PeerCloses();
  // After the peer's close, a peek returns the eight bytes that are left instead of waiting for
  // ten.
  EXPECT_EQ(transport_.Peek(bytes, 10), 8);
  EXPECT_EQ(Receive(100), "cdefghij");
  EXPECT_EQ(Receive(100), "");
  transport_.Close();
  EXPECT_EQ(transport_.Peek(bytes), kNotConnected);
}

TEST_F(TransportTest, ALargeRoomIsFilledPastTheBufferAndInOrder) {
  Connect();
  const std::string rest(1000, 'x');
  PeerSends("0123456789abcdef" + rest);
  EXPECT_EQ(Receive(1), "0");
  // The first read has filled the buffer with 16 bytes and taken one. This read returns the other
  // 15 without adding newer bytes, and the next one gets all 1000 in a single call, far more than
  // the buffer holds.
  EXPECT_EQ(Receive(2000), "123456789abcdef");
  EXPECT_EQ(Receive(2000), rest);
}

TEST_F(TransportTest, ATimeOutStaysUntilTheNextConnection) {
  Connect({.receive_timeout = 30'000});
  std::string_view bytes;
  const auto start = Clock::now();
  EXPECT_EQ(transport_.Peek(bytes), kTimedOut);
  EXPECT_GE(Clock::now() - start, 30ms);
  PeerSends("late");
  // The bytes have arrived by now, but the connection keeps its timeout. Only a new connection can
  // receive again.
  EXPECT_EQ(transport_.Peek(bytes), kTimedOut);

  Connect();
  PeerSends("new");
  EXPECT_EQ(Receive(100), "new");
}

TEST_F(TransportTest, ASendToAPeerThatDoesNotReadTimesOutOrWouldBlock) {
  Connect({.send_timeout = 10'000});
  const std::string data(1 << 20, 'x');
  const auto fill = [&] {
    int32_t result;
    while ((result = transport_.Send(data, false)) > 0) continue;
    return result;
  };
  EXPECT_EQ(fill(), kTimedOut);
  ASSERT_EQ(transport_.Configure({.non_blocking = true}), 0);
  // Unlike a receive timeout, a send timeout does not stick: the same connection now reports
  // kWouldBlock.
  EXPECT_EQ(fill(), kWouldBlock);
}

TEST_F(TransportTest, ConnectsFailByTheirOwnTimeOutOrThePeersRefusal) {
  // This connection is not accepted and fills the listener's queue, so the next Dial gets no
  // answer and has to time out.
  Transport first(std::pmr::new_delete_resource(), 1);
  ASSERT_EQ(Dial(first), 0);
  ASSERT_EQ(transport_.Configure({.connect_timeout = 30'000, .send_timeout = 77'000'000}), 0);
  EXPECT_EQ(Dial(transport_), kTimedOut);
  // The short connect timeout must not remain on the socket as its send timeout.
  EXPECT_EQ(Option(transport_, platform::kSocketLevel, platform::kSendTimeout), 77'000'000);

  listener_.Close();
  for (const bool non_blocking : {false, true}) {
    transport_.Close();
    ASSERT_EQ(transport_.Configure({.non_blocking = non_blocking}), 0);
    int32_t result = Dial(transport_);
    while (result == kWouldBlock) result = transport_.Connect();
    EXPECT_EQ(result, net::kConnectionRefused);
  }
}

TEST_F(TransportTest, EachNewSocketGetsTheOptions) {
  // UINT32_MAX does not fit the signed option, so the socket must get INT32_MAX instead.
  ASSERT_EQ(transport_.Configure({.receive_timeout = UINT32_MAX, .priority = 3}), 0);
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(Dial(transport_), 0);
    peer_ = net::Socket(kroNetAccept(listener_.get(), nullptr, nullptr));
    EXPECT_EQ(Option(transport_, platform::kSocketLevel, platform::kReceiveTimeout), INT32_MAX);
    EXPECT_EQ(Option(transport_, platform::kSocketLevel, platform::kTrafficPriority), 3);
    // The option has to follow each Send in both directions on the same socket, not just be
    // switched on once.
    for (const bool no_delay : {true, false, true}) {
      EXPECT_EQ(transport_.Send("x", no_delay), 1);
      EXPECT_EQ(Option(transport_, platform::kTcpLevel, platform::kNoDelay), no_delay);
    }
    transport_.Close();
  }
}

TEST_F(TransportTest, OnlyAQuietOpenConnectionIsAlive) {
  EXPECT_FALSE(transport_.IsAlive());
  Connect();
  EXPECT_TRUE(transport_.IsAlive());
  PeerSends("ab");
  EXPECT_FALSE(transport_.IsAlive()) << "they would pass for the next response";
  EXPECT_EQ(Receive(1), "a");
  // The byte "b" has left the socket and waits in the transport's buffer, so a look at the socket
  // alone would miss it.
  EXPECT_FALSE(transport_.IsAlive());
  EXPECT_EQ(Receive(1), "b");
  EXPECT_TRUE(transport_.IsAlive());
  EXPECT_TRUE(transport_.status().established);
  PeerCloses();
  EXPECT_FALSE(transport_.IsAlive());
  EXPECT_FALSE(transport_.status().established);
}

TEST_F(TransportTest, PlainBytesDoNotSlipIntoTls) {
  Connect();
  PeerSends("\nHTTP/1.1 200");
  // This read pulls all 13 bytes into the buffer and leaves 12 there. PrepareTls must refuse them,
  // or they would later pass for bytes received over TLS.
  EXPECT_EQ(Receive(1), "\n");
  EXPECT_EQ(transport_.PrepareTls({.server_name = "localhost"}), kBadResponse);
}

TEST_F(TransportTest, AnAbortLastsUntilItIsForgotten) {
  Connect();
  transport_.ForgetAbort();
  EXPECT_TRUE(transport_.IsAlive());
  transport_.Abort();
  EXPECT_FALSE(transport_.IsAlive());
  EXPECT_EQ(transport_.Send("x", true), kAborted);
  // Close does not clear the abort, so the next Dial fails as well.
  transport_.Close();
  EXPECT_EQ(Dial(transport_), kAborted);
  transport_.ForgetAbort();
  EXPECT_EQ(Dial(transport_), 0);
}

// Each step would wait forever. The abort comes before it, as it begins, or in it.
TEST_F(TransportTest, AnAbortIsNeverLost) {
  const int32_t ssl = kroSslInit(256 << 10);
  ASSERT_GT(ssl, 0);
  const auto race = [&](int round, const std::function<int32_t()>& step) {
    std::barrier start(2);
    std::jthread aborter([&] {
      start.arrive_and_wait();
      // The delay grows by 200 ns a round, from none to 59.8 microseconds in round 299, which
      // moves the abort from before the step to well into it.
      for (const auto end = Clock::now() + round * 200ns; Clock::now() < end;) continue;
      transport_.Abort();
    });
    start.arrive_and_wait();
    EXPECT_THAT(step(), AnyOf(kAborted, net::kAborted));
    // The aborter must be done before the abort is forgotten, or the rest of its call could hit
    // the next round.
    aborter.join();
    transport_.ForgetAbort();
  };

  for (int round = 0; round < 300; ++round) {
    Connect();
    race(round, [&] {
      std::string_view bytes;
      return transport_.Peek(bytes);
    });
    Connect();
    ASSERT_EQ(transport_.PrepareTls({.context = ssl, .server_name = "localhost"}), 0);
    race(round, [&] { return transport_.Handshake(); });
  }
  Transport first(std::pmr::new_delete_resource(), 1);
  // The connections above were all accepted, so this one takes the only place in the queue and
  // makes each Dial below wait.
  ASSERT_EQ(Dial(first), 0);
  for (int round = 0; round < 300; ++round) race(round, [&] { return Dial(transport_); });
  EXPECT_EQ(kroSslTerm(ssl), 0);
}

TEST_F(TransportTest, AnAbortNeverReachesTheNextOwnerOfADescriptor) {
  // The jthread asks its thread to stop and joins it when the test returns, also after a failed
  // assertion.
  std::jthread aborter([&](std::stop_token stop) {
    while (!stop.stop_requested()) transport_.Abort();
  });
  listener_.Close();
  for (int round = 0; round < 3000; ++round) {
    transport_.Connect();
    transport_.Close();
    // The kernel hands out the lowest free descriptor, so this socket can get the number that the
    // transport has just closed while aborts keep coming.
    const net::Socket other(kroNetSocket("other", KRO_NET_AF_INET, platform::kDatagram, 0));
    ASSERT_EQ(net::SetOption(other.get(), platform::kSocketLevel, platform::kReceiveTimeout, 20),
              0);
    char byte;
    // Nobody sends to this socket, so its receive timeout must end the call with kWouldBlock.
    // Another result would mean that an abort had reached the wrong socket.
    ASSERT_EQ(kroNetRecv(other.get(), &byte, 1, 0), net::kWouldBlock);
  }
}

}  // namespace
}  // namespace http
