#include "net/libnet/socket.h"

#include <chrono>
#include <future>
#include <string>

#include "net/libnet/epoll.h"
#include "net/libnet/started.h"

namespace net {
namespace {

using namespace std::chrono_literals;
using namespace platform;

// Binds to a free port of the loopback interface.
KroNetSockaddr BindAnywhere(const Socket& socket) {
  KroNetSockaddr address = {.address = Ipv4(127, 0, 0, 1)};
  uint32_t length = sizeof address;
  EXPECT_EQ(kroNetBind(socket.get(), &address, length), 0);
  EXPECT_EQ(kroNetGetsockname(socket.get(), &address, &length), 0);
  return address;
}

KroNetSockInfo InfoOf(const Socket& socket) {
  KroNetSockInfo info = {};
  EXPECT_EQ(kroNetGetSockInfo(socket.get(), &info, 1, 0), 1);
  return info;
}

// Has the two ends of a connection.
class Sockets : public StartedTest {
 protected:
  Sockets() {
    const Socket listener(kroNetSocket("server", 2, kStream, 0));
    const KroNetSockaddr address = BindAnywhere(listener);
    EXPECT_EQ(kroNetListen(listener.get(), 1), 0);
    EXPECT_EQ(kroNetConnect(client_.get(), &address, sizeof address), 0);
    server_ = Socket(kroNetAccept(listener.get(), nullptr, nullptr));
  }

  int32_t Receive(int32_t flags = 0) {
    return kroNetRecv(client_.get(), buffer_, sizeof buffer_, flags);
  }

  Socket client_{kroNetSocket("client", 2, kStream, 0)};
  Socket server_;
  char buffer_[16];
};

TEST_F(Sockets, TellOfARefusedConnection) {
  const Socket deaf(kroNetSocket("deaf", 2, kStream, 0));
  const KroNetSockaddr address = BindAnywhere(deaf);
  const Socket blocking(kroNetSocket("blocking", 2, kStream, 0));
  EXPECT_EQ(Code(kroNetConnect(blocking.get(), &address, sizeof address)), 0x8041013d);
  EXPECT_EQ(*kroNetErrnoLoc(), 61);

  const Socket other(kroNetSocket("non-blocking", 2, kStream, 0));
  SetOption(other.get(), kSocketLevel, kNonBlockingMode, 1);
  EXPECT_EQ(Code(kroNetConnect(other.get(), &address, sizeof address)), 0x80410124);
  const Socket set(kroNetEpollCreate("set", 0));
  KroNetEpollEvent event = {.events = KRO_NET_EPOLLOUT};
  ASSERT_EQ(kroNetEpollControl(set.get(), 1, other.get(), &event), 0);
  ASSERT_EQ(kroNetEpollWait(set.get(), &event, 1, -1), 1);
  for (uint32_t expected : {0x8041013du, 0u}) {
    uint32_t error;
    uint32_t size = sizeof error;
    EXPECT_EQ(kroNetGetsockopt(other.get(), 0xffff, 0x1107, &error, &size), 0);
    EXPECT_EQ(error, expected);
  }
}

TEST_F(Sockets, WaitNoLongerThanTheyMay) {
  EXPECT_EQ(Code(Receive(0x80)), 0x80410123);
  SetOption(client_.get(), 0xffff, 0x1106, 200'000);
  const auto start = std::chrono::steady_clock::now();
  EXPECT_EQ(Code(Receive()), 0x80410123);
  EXPECT_GE(std::chrono::steady_clock::now() - start, 200ms);
  SetOption(client_.get(), 0xffff, 0x1106, 0);
  SetOption(client_.get(), 0xffff, 0x1200, 1);
  EXPECT_EQ(Code(Receive()), 0x80410123);
}

TEST_F(Sockets, GoOnAfterAnAbort) {
  EXPECT_EQ(Code(kroNetSocketAbort(client_.get(), 3)), 0x8041010f);
  auto blocked = std::async(std::launch::async, [this] { return Receive(); });
  while (kroNetSocketAbort(client_.get(), 3) != 0) std::this_thread::sleep_for(1ms);
  EXPECT_EQ(Code(blocked.get()), 0x80410104);
  EXPECT_EQ(kroNetSend(server_.get(), "abc", 3, 0), 3);
  EXPECT_EQ(Receive(), 3);
}

TEST_F(Sockets, ShowWhetherThePeerHasClosed) {
  EXPECT_EQ(InfoOf(client_).tcp_state, 6);
  server_.Close();
  EXPECT_EQ(Receive(), 0);
  EXPECT_EQ(InfoOf(client_).tcp_state, 9);
  EXPECT_EQ(kroNetGetSockInfo(-1, nullptr, 0, 0), 1);
  EXPECT_EQ(Code(kroNetGetSockInfo(-1, nullptr, 0, 0x10000)), 0x80410116);
}

TEST_F(Sockets, CarryDatagramsWithTheirSender) {
  const Socket sender(kroNetSocket("sender", 2, kDatagram, 0));
  const Socket receiver(kroNetSocket("receiver", 2, kDatagram, 0));
  const KroNetSockaddr from = BindAnywhere(sender);
  KroNetSockaddr to = BindAnywhere(receiver);
  EXPECT_EQ(Code(kroNetSendto(sender.get(), "x", 1, 0, &to, 15)), 0x80410116);

  char first[] = "ab";
  char second[] = "cde";
  const iovec parts[] = {{first, 2}, {second, 3}};
  const KroNetMsghdr message = {&to, sizeof to, parts, 2, 0};
  EXPECT_EQ(kroNetSendmsg(sender.get(), &message, 0), 5);

  KroNetSockaddr seen = {.address = 7};
  uint32_t room = 4;
  ASSERT_EQ(kroNetRecvfrom(receiver.get(), buffer_, sizeof buffer_, 0, &seen, &room), 5);
  EXPECT_EQ(std::string(buffer_, 5), "abcde");
  EXPECT_EQ(seen.port, from.port);
  EXPECT_EQ(seen.address, 7u) << "beyond the caller's room";
}

using Epoll = Sockets;

TEST_F(Epoll, KnowsItsMembers) {
  const Socket set(kroNetEpollCreate("set", 0));
  const KroNetEpollEvent in = {.events = 1};
  const KroNetEpollEvent nothing = {};
  const struct {
    int32_t operation;
    const KroNetEpollEvent* event;
    uint32_t result;
  } steps[] = {{3, nullptr, 0x80410109},
               {1, nullptr, 0x80410116},
               {1, &nothing, 0x80410116},
               {4, &in, 0x80410116},
               {1, &in, 0},
               {1, &in, 0x80410111},
               {3, &in, 0x80410116},
               {3, nullptr, 0},
               {2, &in, 0},
               {1, &in, 0x80410111}};
  for (const auto& step : steps) {
    EXPECT_EQ(Code(kroNetEpollControl(set.get(), step.operation, client_.get(), step.event)),
              step.result)
        << "step " << &step - steps;
  }
}

TEST_F(Epoll, ReportsASocketOnceAndAnAbortLater) {
  const Socket set(kroNetEpollCreate("set", 0));
  KroNetEpollEvent events[2] = {{.events = 3, .data = 0x1'0000'0042}};
  ASSERT_EQ(kroNetEpollControl(set.get(), 1, client_.get(), events), 0);
  kroNetSend(server_.get(), "x", 1, 0);
  ASSERT_EQ(Receive(kPeek), 1);

  EXPECT_EQ(kroNetEpollAbort(set.get(), 0), 0);
  EXPECT_EQ(Code(kroNetEpollWait(set.get(), events, 2, -1)), 0x80410104);
  ASSERT_EQ(kroNetEpollWait(set.get(), events, 2, -1), 1);
  EXPECT_EQ(events[0].events, 3u);
  EXPECT_EQ(events[0].ident, static_cast<uint64_t>(client_.get()));
  EXPECT_EQ(events[0].data, 0x42u);

  EXPECT_EQ(Code(kroNetEpollWait(set.get(), events, 0, 0)), 0x80410116);
  client_.Close();
  EXPECT_EQ(kroNetEpollWait(set.get(), events, 2, 1000), 0);
}

TEST_F(Sockets, TakeControlRequests) {
  int32_t value = 1;
  ASSERT_EQ(kroNetIoctl(client_.get(), KRO_NET_FIONBIO, &value), 0);
  EXPECT_EQ(Code(Receive()), 0x80410123);
  ASSERT_EQ(kroNetSend(server_.get(), "abc", 3, 0), 3);
  ASSERT_EQ(kroNetIoctl(client_.get(), KRO_NET_FIONREAD, &value), 0);
  EXPECT_EQ(value, 3);
  EXPECT_EQ(Code(kroNetIoctl(client_.get(), 1, &value)), 0x8041012d);
}

}  // namespace
}  // namespace net
