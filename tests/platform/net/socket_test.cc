#include "platform/net/socket.h"

#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <chrono>
#include <functional>
#include <string>
#include <thread>
#include <vector>

#include "platform/net/event_set.h"
#include "support/eventually.h"
#include "support/system_calls.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

SocketAddress Loopback(uint16_t port = 0) {
  return {.port = port, .address = htonl(INADDR_LOOPBACK)};
}

std::span<const uint8_t> Bytes(std::string_view text) {
  return {reinterpret_cast<const uint8_t*>(text.data()), text.size()};
}

int32_t SetOption(int32_t socket, int32_t option, int32_t value) {
  return SetSocketOption(socket, kSocketLevel, option, &value, sizeof value);
}

int32_t PendingError(int32_t socket) {
  int32_t error = -1;
  uint32_t size = sizeof error;
  EXPECT_EQ(GetSocketOption(socket, kSocketLevel, kPendingError, &error, &size), 0);
  return error;
}

std::string ReceiveText(int32_t socket, size_t size, int32_t flags = 0) {
  std::vector<uint8_t> buffer(size);
  const int32_t received = Receive(socket, buffer, flags);
  return received < 0 ? "error " + std::to_string(received)
                      : std::string(buffer.begin(), buffer.begin() + received);
}

SocketInfo InfoOf(int32_t socket) {
  SocketInfo info = {};
  EXPECT_EQ(GetSocketInfo(socket, {&info, 1}), 1);
  return info;
}

int32_t Listener(SocketAddress* address) {
  const int32_t listener = OpenSocket("listener", kInternet, kStream, 0);
  EXPECT_EQ(Bind(listener, Loopback()), 0);
  EXPECT_EQ(Listen(listener, 5), 0);
  EXPECT_EQ(GetLocalAddress(listener, address), 0);
  return listener;
}

// Two ends of a TCP connection.
struct Pair {
  Pair() {
    SocketAddress address;
    const int32_t listener = Listener(&address);
    client = OpenSocket("client", kInternet, kStream, 0);
    EXPECT_EQ(Connect(client, address), 0);
    SocketAddress peer;
    server = Accept(listener, &peer);
    EXPECT_GE(server, 0);
    SocketAddress local;
    EXPECT_EQ(GetLocalAddress(client, &local), 0);
    EXPECT_EQ(peer.port, local.port);
    EXPECT_EQ(CloseSocket(listener), 0);
  }
  int32_t client;
  int32_t server;
};

TEST(Socket, RefusesWhatItDoesNotKnow) {
  EXPECT_EQ(OpenSocket("", 17, kRaw, 0), -kFamilyNotSupported);
  EXPECT_EQ(OpenSocket("", kInternet, 6, 0), -kProtocolNotSupported);
  EXPECT_EQ(CloseSocket(12345), -kBadDescriptor);
  EXPECT_EQ(AbortSocket(12345), -kBadDescriptor);
  EXPECT_EQ(Send(12345, {}, 0), -kBadDescriptor);
  const int32_t socket = OpenSocket("", kInternet, kDatagram, 0);
  EXPECT_EQ(SetOption(socket, 0x1234, 1), -kNoProtocolOption);
  EXPECT_EQ(SetOption(socket, 0x10000, 1), 0);
}

TEST(Socket, CarriesFlagsAndPartsOfAStream) {
  const Pair pair;
  EXPECT_EQ(Send(pair.client, Bytes("abc"), 0x40020000), 3);
  EXPECT_EQ(ReceiveText(pair.server, 2, kPeek), "ab");
  EXPECT_EQ(ReceiveText(pair.server, 9), "abc");
  EXPECT_EQ(ReceiveText(pair.server, 9, kDoNotWait), "error -35");

  std::thread late([&] {
    for (const char* text : {"on", "e two"}) {
      EXPECT_TRUE(Eventually([&] {
        const SocketInfo info = InfoOf(pair.server);
        return (info.marks & 0x1) != 0 && info.receive_queue == 0;
      })) << "it has taken what has come, and waits for more";
      Send(pair.client, Bytes(text), 0);
    }
  });
  EXPECT_EQ(ReceiveText(pair.server, 7, kWaitForAll), "one two");
  late.join();

  // Far more than the buffers hold, in two parts.
  std::vector<uint8_t> data(20'000'000);
  for (size_t i = 0; i < data.size(); ++i) data[i] = static_cast<uint8_t>(i * 7 + i / 251);
  std::vector<uint8_t> received(data.size());
  std::thread receiver([&] {
    EXPECT_EQ(Receive(pair.server, received, kWaitForAll), static_cast<int>(data.size()));
  });
  const iovec parts[] = {{data.data(), 3}, {data.data() + 3, data.size() - 3}};
  EXPECT_EQ(SendParts(pair.client, parts, 0), static_cast<int>(data.size()));
  receiver.join();
  EXPECT_TRUE(received == data);

  EXPECT_EQ(CloseSocket(pair.client), 0);
  EXPECT_EQ(ReceiveText(pair.server, 7, kWaitForAll), "");
}

TEST(Socket, TellsWhereADatagramCameFrom) {
  const int32_t receiver = OpenSocket("receiver", kInternet, kDatagram, 0);
  const int32_t sender = OpenSocket("sender", kInternet, kDatagram, 0);
  ASSERT_EQ(Bind(receiver, Loopback()), 0);
  const int32_t on = 1;
  ASSERT_EQ(SetSocketOption(receiver, kInternetLevel, kReportInterface, &on, sizeof on), 0);
  SocketAddress address;
  ASSERT_EQ(GetLocalAddress(receiver, &address), 0);
  ASSERT_EQ(Send(sender, Bytes("hello"), 0, &address), 5);

  char text[8] = {};
  const iovec parts[] = {{text, 2}, {text + 2, 6}};
  SocketAddress from;
  int32_t interface_index = 0;
  EXPECT_EQ(ReceiveParts(receiver, parts, 0, &from, &interface_index), 5);
  EXPECT_STREQ(text, "hello");
  EXPECT_EQ(from.address, htonl(INADDR_LOOPBACK));
  EXPECT_EQ(interface_index, 1) << "the loopback interface is every host's first";
}

TEST(Socket, GivesUpWhenTheTimeIsOver) {
  const Pair pair;
  ASSERT_EQ(SetOption(pair.client, kReceiveTimeout, 200'000), 0);
  const auto start = Clock::now();
  EXPECT_EQ(ReceiveText(pair.client, 1), "error -35");
  EXPECT_GE(Clock::now() - start, 200ms);

  // Nobody reads, so the buffers fill up. The result is the number of bytes that were sent by then.
  ASSERT_EQ(SetOption(pair.client, kSendTimeout, 50'000), 0);
  const std::vector<uint8_t> data(50'000'000);
  const int32_t sent = Send(pair.client, data, 0);
  EXPECT_GT(sent, 0);
  EXPECT_LT(sent, static_cast<int>(data.size()));
  int32_t result;
  do {
    result = Send(pair.client, data, 0);
  } while (result > 0);
  EXPECT_EQ(result, -kWouldBlock);
}

TEST(Socket, CanWaitAgainAfterTheSystemHasRefusedIt) {
  const Pair pair;
  ASSERT_EQ(SetOption(pair.client, kReceiveTimeout, 1000), 0);
  int calls = 0;
  const auto refuse_once = [&](const SystemCall&) { return ++calls == 1 ? EMFILE : 0; };
  InterceptCalls({SYS_eventfd2}, refuse_once, [&] {
    EXPECT_EQ(ReceiveText(pair.client, 1), "error -55");
    EXPECT_EQ(ReceiveText(pair.client, 1), "error -35");
  });
}

TEST(Socket, WaitsWithoutMovingData) {
  const Pair pair;
  ASSERT_EQ(SetOption(pair.client, kReceiveTimeout, 20'000), 0);
  EXPECT_EQ(AwaitSocket(pair.client, Transfer::kSend), 0);
  EXPECT_EQ(AwaitSocket(pair.client, Transfer::kReceive), -kWouldBlock);
  Send(pair.client, Bytes("x"), 0);
  EXPECT_EQ(AwaitSocket(pair.server, Transfer::kReceive), 0);
  EXPECT_EQ(ReceiveText(pair.server, 9, kDoNotWait), "x");
}

TEST(Socket, TellsHowAConnectionFailed) {
  SocketAddress address;
  ASSERT_EQ(CloseSocket(Listener(&address)), 0);
  const int32_t blocking = OpenSocket("", kInternet, kStream, 0);
  EXPECT_EQ(Connect(blocking, address), -kConnectionRefused);

  const int32_t other = OpenSocket("", kInternet, kStream, 0);
  ASSERT_EQ(SetOption(other, kNonBlockingMode, 1), 0);
  EXPECT_EQ(Connect(other, address), -kInProgress);
  const int32_t set = OpenEventSet("");
  ASSERT_EQ(AddToEventSet(set, other, kWritable, 0), 0);
  Event event;
  EXPECT_EQ(WaitForEvents(set, {&event, 1}, 5'000'000), 1);
  EXPECT_EQ(PendingError(other), kConnectionRefused);
  EXPECT_EQ(PendingError(other), 0);
}

TEST(Socket, AbortEndsOnlyTheWaitsOfTheMoment) {
  SocketAddress address;
  const int32_t listener = Listener(&address);
  const Pair pair;
  const std::function<int32_t()> calls[] = {[&] { return Accept(listener, nullptr); },
                                            [&] {
                                              uint8_t byte;
                                              return Receive(pair.server, {&byte, 1}, 0);
                                            }};
  const int32_t sockets[] = {listener, pair.server};
  for (int i = 0; i < 2; ++i) {
    SCOPED_TRACE(i);
    EXPECT_EQ(AbortSocket(sockets[i]), -kNothingToAbort);
    int32_t results[2] = {};
    std::thread first([&] { results[0] = calls[i](); });
    std::thread second([&] { results[1] = calls[i](); });
    EXPECT_TRUE(AwaitSocketWait(sockets[i], 2));
    EXPECT_EQ(AbortSocket(sockets[i]), 0);
    first.join();
    second.join();
    EXPECT_THAT(results, testing::Each(-kAborted));
  }
  Send(pair.client, Bytes("still here"), 0);
  EXPECT_EQ(ReceiveText(pair.server, 20), "still here");
}

TEST(Socket, AnAbortAfterSomeBytesReachesTheNextCallInThatDirection) {
  const Pair pair;
  Send(pair.client, Bytes("abc"), 0);
  std::thread receiving([&] { EXPECT_EQ(ReceiveText(pair.server, 9, kWaitForAll), "abc"); });
  EXPECT_TRUE(AwaitSocketWait(pair.server));
  EXPECT_EQ(AbortSocket(pair.server), 0);
  receiving.join();
  Send(pair.client, Bytes("def"), 0);
  EXPECT_EQ(Send(pair.server, Bytes("x"), 0), 1);
  EXPECT_EQ(ReceiveText(pair.server, 9), "error " + std::to_string(-kAborted));
  EXPECT_EQ(ReceiveText(pair.server, 9), "def");

  const std::vector<uint8_t> too_much(32 << 20);
  std::thread sending([&] {
    EXPECT_GT(Send(pair.client, too_much, 0), 0);
    EXPECT_EQ(Send(pair.client, too_much, 0), -kAborted);
  });
  while (AbortSocket(pair.client) != 0) std::this_thread::yield();
  sending.join();
}

TEST(Socket, CloseEndsTheWaits) {
  const Pair pair;
  std::thread waiting([&] { EXPECT_EQ(ReceiveText(pair.server, 1), "error -9"); });
  EXPECT_TRUE(AwaitSocketWait(pair.server));
  EXPECT_EQ(CloseSocket(pair.server), 0);
  waiting.join();
}

TEST(Socket, TellsItsState) {
  const int32_t before = GetSocketInfo(-1, {});
  const int32_t idle =
      OpenSocket("a name of more than thirty-one characters", kInternet, kStream, 0);
  EXPECT_STREQ(InfoOf(idle).name, "a name of more than thirty-one ");
  EXPECT_EQ(InfoOf(idle).tcp_state, 2);
  EXPECT_EQ(InfoOf(idle).policy, -1);
  SocketAddress address;
  EXPECT_EQ(InfoOf(Listener(&address)).tcp_state, 3);

  const Pair pair;
  EXPECT_EQ(InfoOf(pair.server).tcp_state, 6);
  EXPECT_STREQ(InfoOf(pair.server).name, "listener");
  Send(pair.client, Bytes("four"), 0);
  EXPECT_EQ(ReceiveText(pair.server, 4, kPeek), "four");
  EXPECT_EQ(InfoOf(pair.server).receive_queue, 4);
  ASSERT_EQ(CloseSocket(pair.client), 0);
  EXPECT_EQ(ReceiveText(pair.server, 5, kWaitForAll), "four");
  EXPECT_EQ(InfoOf(pair.server).tcp_state, 9);

  EXPECT_EQ(GetSocketInfo(-1, {}), before + 3);
  SocketInfo two[2];
  EXPECT_EQ(GetSocketInfo(-1, two), 2);
}

}  // namespace
}  // namespace platform
