// Waiting, ending and sharing: connections against a peer that does what the test says.
#include <atomic>
#include <chrono>
#include <future>
#include <thread>

#include "lab/tls_peer.h"
#include "ssl_fixture.h"
#include "support/eventually.h"

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

auto Meanwhile(auto work) { return std::async(std::launch::async, work); }

KroNetSockInfo InfoOf(const Client& client) {
  KroNetSockInfo info = {};
  EXPECT_EQ(kroNetGetSockInfo(client.socket.get(), &info, 1, 0), 1);
  return info;
}

// Returns when another thread's call waits for the client's socket.
void AwaitWaiter(const Client& client) {
  EXPECT_TRUE(Eventually([&] { return (InfoOf(client).marks & 0x3) != 0; }));
}

void SetOption(const Client& client, int32_t option, int32_t value) {
  ASSERT_EQ(net::SetOption(client.socket.get(), platform::kSocketLevel, option, value), 0);
}

// Far more than the sockets' buffers hold.
std::string Flood() {
  std::string data(16'000'000, '\0');
  for (size_t i = 0; i < data.size(); i += 101) data[i] = static_cast<char>(i / 7);
  return data;
}

class ConnectionTest : public SslTest {
 protected:
  ConnectionTest() { peer_.Accept(); }

  void Shake() {
    auto server = Meanwhile([&] { return peer_.Handshake(); });
    EXPECT_EQ(kroSslConnect(client_.id), 0);
    EXPECT_TRUE(server.get());
  }
  // Returns when the bytes are in the client's socket.
  void Deliver(const std::string& bytes) {
    peer_.SendRaw(bytes);
    EXPECT_TRUE(Eventually([&] { return InfoOf(client_).receive_queue >= std::ssize(bytes); }));
  }

  lab::TlsPeer peer_{good_server_};
  const Client client_{context_, peer_.port()};
};

TEST_F(SslTest, OneThreadSendsWhileAnotherWaitsToReceive) {
  Write("server", good_server_);
  OpensslServer server;
  const Client client(context_, server.port);
  ASSERT_EQ(kroSslConnect(client.id), 0);
  auto receiver = Meanwhile([&] { return client.Receive(); });
  AwaitWaiter(client);

  server.Signal(SIGSTOP);
  auto sender = Meanwhile([&] { return client.Send("abc\n"); });
  EXPECT_EQ(sender.wait_for(10s), std::future_status::ready);
  EXPECT_EQ(receiver.wait_for(0s), std::future_status::timeout);
  server.Signal(SIGCONT);
  EXPECT_EQ(sender.get(), 4);
  EXPECT_EQ(receiver.get(), "cba\n");
}

TEST_F(ConnectionTest, CarriesAFloodBothWaysAtOnce) {
  Shake();
  const std::string data = Flood();
  auto echo = Meanwhile([&] {
    for (size_t done = 0; done < data.size(); done += 100'000) peer_.Send(peer_.Receive(100'000));
  });
  auto sender = Meanwhile([&] { return client_.Send(data); });
  std::string received;
  while (received.size() < data.size()) received += client_.Receive(10'000);
  EXPECT_EQ(sender.get(), std::ssize(data));
  EXPECT_TRUE(received == data);
}

TEST_F(ConnectionTest, GoesOnWhereItWouldHaveBlocked) {
  SetOption(client_, platform::kNonBlockingMode, 1);
  EXPECT_EQ(kroSslConnect(client_.id), ErrorCode(0x8095f00f));
  auto server = Meanwhile([&] { return peer_.Handshake(); });
  int32_t result;
  EXPECT_TRUE(Eventually([&] { return (result = kroSslConnect(client_.id)) != ssl::kWouldBlock; }));
  ASSERT_EQ(result, 0);
  ASSERT_TRUE(server.get());
  EXPECT_EQ(client_.Receive(), "8095f00f");

  const std::string data = Flood();
  size_t sent = 0;
  while ((result = client_.Send(std::string_view(data).substr(sent))) > 0) sent += result;
  EXPECT_EQ(result, ErrorCode(0x8095f00f));
  auto reader = Meanwhile([&] { return peer_.Receive(data.size()); });
  SetOption(client_, platform::kNonBlockingMode, 0);
  // A record of the rest is under way, and must not be taken for the beginning of other data.
  EXPECT_EQ(client_.Send(std::string(20'000, 'x')), ErrorCode(0x8095f007));
  EXPECT_EQ(client_.Send("x"), ErrorCode(0x8095f007));
  EXPECT_EQ(client_.Send(data.substr(sent)), static_cast<int32_t>(data.size() - sent));
  EXPECT_TRUE(reader.get() == data);
}

TEST_F(ConnectionTest, KeepsToTheTimeOutOfEachDirection) {
  const auto expect_time_out = [](auto call) {
    const auto start = Clock::now();
    int32_t result;
    while ((result = call()) > 0) {
    }
    EXPECT_EQ(result, ErrorCode(0x8095f00f));
    EXPECT_GE(Clock::now() - start, 100ms);
  };
  SetOption(client_, platform::kReceiveTimeout, 100'000);
  expect_time_out([&] { return kroSslConnect(client_.id); });
  SetOption(client_, platform::kReceiveTimeout, 0);
  Shake();

  char byte;
  SetOption(client_, platform::kReceiveTimeout, 100'000);
  expect_time_out([&] { return kroSslRecv(client_.id, &byte, 1); });
  SetOption(client_, platform::kReceiveTimeout, 0);
  SetOption(client_, platform::kSendTimeout, 100'000);
  const std::string data = Flood();
  std::string_view rest = data;
  expect_time_out([&] {
    const int32_t result = client_.Send(rest);
    rest.remove_prefix(std::max(result, 0));
    return result;
  });
}

TEST_F(ConnectionTest, AnAbortEndsEachKindOfWait) {
  const auto expect_abort = [&](auto call) {
    auto waiting = Meanwhile(call);
    EXPECT_TRUE(Eventually([&] { return kroNetSocketAbort(client_.socket.get(), 3) == 0; }));
    EXPECT_EQ(waiting.get(), ErrorCode(0x80410104));
  };
  char byte;
  expect_abort([&] { return kroSslConnect(client_.id); });
  Shake();
  expect_abort([&] { return kroSslRecv(client_.id, &byte, 1); });
  const std::string data = Flood();
  expect_abort([&] { return client_.Send(data); });
}

TEST_F(ConnectionTest, ALastingAbortEndsWaitsThatBeginLater) {
  Shake();
  ASSERT_EQ(platform::AbortSocketForGood(client_.socket.get()), 0);
  EXPECT_EQ(client_.Receive(), "80410104");
  EXPECT_EQ(client_.Send(Flood()), ErrorCode(0x80410104));
}

TEST_F(ConnectionTest, KnowsWhatHasLeftTheSocket) {
  Shake();
  EXPECT_EQ(kroSslHasPending(client_.id), 0);
  const std::string first = peer_.Encrypt("one");
  const std::string second = peer_.Encrypt("two");
  const std::string third = peer_.Encrypt("three");
  Deliver(first + second + third.substr(0, 10));
  EXPECT_EQ(kroSslHasPending(client_.id), 0) << "the socket announces it";
  EXPECT_EQ(client_.Receive(2), "on");
  EXPECT_EQ(kroSslHasPending(client_.id), 1) << "the rest of a record";
  EXPECT_EQ(client_.Receive(), "e");
  EXPECT_EQ(InfoOf(client_).receive_queue, 0);
  EXPECT_EQ(kroSslHasPending(client_.id), 1) << "a whole record";
  EXPECT_EQ(client_.Receive(), "two");
  EXPECT_EQ(kroSslHasPending(client_.id), 0) << "half a record";

  Deliver(third.substr(10));
  EXPECT_EQ(client_.Receive(), "three");
  const std::string fourth = peer_.Encrypt("four");
  Deliver(fourth + peer_.Goodbye());
  EXPECT_EQ(client_.Receive(), "four");
  EXPECT_EQ(kroSslHasPending(client_.id), 1) << "the end";
  EXPECT_EQ(kroSslHasPending(client_.id), 1) << "which asking doesn't use up";
  EXPECT_EQ(client_.Receive(), "");
}

TEST_F(ConnectionTest, TakesAClosedSocketForTheEnd) {
  Shake();
  peer_.Send("last");
  peer_.Disconnect();
  EXPECT_EQ(client_.Receive(), "last");
  EXPECT_EQ(client_.Receive(), "");
  EXPECT_EQ(client_.Receive(), "");
}

TEST_F(ConnectionTest, DeliversTheAnswerAfterARefusedSend) {
  Shake();
  Deliver(peer_.Encrypt("too large"));
  peer_.Disconnect();
  EXPECT_THAT(client_.Send(Flood()), testing::AnyOf(ErrorCode(0x80410120), ErrorCode(0x80410136)));
  EXPECT_EQ(client_.Receive(), "too large");
}

TEST_F(ConnectionTest, AForgedRecordIsNeverTakenForTheEnd) {
  Shake();
  std::string record = peer_.Encrypt("text");
  record.back() ^= 1;
  peer_.SendRaw(record);
  EXPECT_EQ(client_.Receive(), "80951d00");
  peer_.Disconnect();
  EXPECT_EQ(client_.Receive(), "80951d00");
}

TEST_F(ConnectionTest, TellsWhyAHandshakeFailed) {
  peer_.SendRaw("HTTP/1.1 400 Bad Request\r\n\r\n");
  EXPECT_EQ(kroSslConnect(client_.id), ErrorCode(0x80951d00));

  const Client left_alone(context_, peer_.port());
  ASSERT_EQ(kroNetShutdown(left_alone.socket.get(), 0), 0);
  EXPECT_EQ(kroSslConnect(left_alone.id), ErrorCode(0x8095170d));

  EXPECT_EQ(kroSslConnect(kroSslCreateSslConnection(context_, 12345, "host")),
            ErrorCode(0x80410109));
}

TEST_F(ConnectionTest, BeginsAnewAfterClose) {
  for (const char* text : {"first", "second"}) {
    Shake();
    EXPECT_GT(client_.Send(text), 0);
    EXPECT_EQ(kroSslClose(client_.id), 0);
    EXPECT_EQ(peer_.Receive(100), text);
    EXPECT_TRUE(peer_.heard_goodbye());
    EXPECT_EQ(client_.Receive(), "80951d00");
  }
}

TEST_F(ConnectionTest, KeepsItsOwnCopyOfTheName) {
  std::string name = "localhost";
  const int32_t id = kroSslCreateSslConnection(context_, client_.socket.get(), name.c_str());
  name = "otherhost";
  auto server = Meanwhile([&] { return peer_.Handshake(); });
  EXPECT_EQ(kroSslConnect(id), 0);
}

TEST_F(ConnectionTest, ASlowServerStopsNobodyElse) {
  const Client stalled(context_, peer_.port());
  auto handshake = Meanwhile([&] { return kroSslConnect(stalled.id); });
  AwaitWaiter(stalled);
  EXPECT_EQ(stalled.Error(), std::pair(0, 0u));
  Shake();
  EXPECT_EQ(kroNetSocketAbort(stalled.socket.get(), 0), 0);
}

TEST_F(ConnectionTest, CloseUnderAWaitingReceiveFailsIt) {
  Shake();
  auto receiver = Meanwhile([&] { return client_.Receive(); });
  AwaitWaiter(client_);
  EXPECT_EQ(kroSslClose(client_.id), 0);
  peer_.Send("late");
  EXPECT_EQ(receiver.get(), "80951d00");
}

TEST_F(ConnectionTest, AWaitingReceiveOutlivesItsConnectionAndContext) {
  Shake();
  auto receiver = Meanwhile([&] { return client_.Receive(); });
  AwaitWaiter(client_);
  kroSslDeleteSslConnection(client_.id);
  EXPECT_EQ(client_.Send("x"), ErrorCode(0x8095f006));
  EXPECT_EQ(kroSslTerm(context_), 0);
  peer_.Send("late");
  EXPECT_EQ(receiver.get(), "late");

  // The owner might have closed the socket by now, and another socket might have its id.
  ASSERT_EQ(kroNetShutdown(client_.socket.get(), 1), 0);
  EXPECT_EQ(peer_.Receive(1), "");
  EXPECT_FALSE(peer_.heard_goodbye());
}

TEST_F(SslTest, HandshakesRunSideBySideWhileRootsAreReloaded) {
  const int32_t before = PoolInUse();
  std::atomic<int> running = 4;
  std::vector<std::jthread> threads;
  for (int i = running; i > 0; --i) {
    threads.emplace_back([&] {
      lab::TlsPeer peer(good_server_);
      for (int round = 0; round < 20; ++round) {
        const Client client(context_, peer.port());
        peer.Accept();
        auto server = Meanwhile([&] { return peer.Handshake(); });
        EXPECT_EQ(kroSslConnect(client.id), 0);
      }
      --running;
    });
  }
  while (running > 0) {
    EXPECT_EQ(Trust(listed_authority_), 0);
    EXPECT_EQ(kroSslUnloadCert(context_), 0);
  }
  threads.clear();
  EXPECT_EQ(PoolInUse(), before);
}

TEST_F(SslTest, ARecordThatIsCutIsNoEnd) {
  for (const size_t size : {2, 5, 20}) {
    lab::TlsPeer peer(good_server_);
    const Client client(context_, peer.port());
    peer.Accept();
    auto server = Meanwhile([&] { return peer.Handshake(); });
    ASSERT_EQ(kroSslConnect(client.id), 0);
    ASSERT_TRUE(server.get());
    peer.SendRaw(peer.Encrypt("the rest of a body").substr(0, size));
    peer.Disconnect();
    char byte;
    EXPECT_LT(kroSslRecv(client.id, &byte, 1), 0) << size;
  }
}

}  // namespace
