// The socket layer compared with the host's own calls, on the same sockets.
#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <sched.h>
#include <sys/epoll.h>
#include <sys/socket.h>

#include <cstdlib>
#include <thread>
#include <vector>

#include "base/descriptor.h"
#include "net/libnet/epoll.h"
#include "net/libnet/library.h"
#include "net/libnet/socket.h"
#include "peer_ratio.h"

namespace {

// Times transfers and waits for readiness, through our calls and through the host's. Sockets are
// made on first use, by Connect, with the listener in another network namespace, so main has to
// set up the library and the interface before the benchmarks run. Transfer takes the calls as
// template arguments, and both waits watch the same Crowd.
constexpr KroNetSockaddr kServer = {.port = kroNetHtons(5000), .address = net::Ipv4(10, 7, 0, 1)};

void Require(bool fact) {
  if (!fact) abort();
}

struct Connection {
  net::Socket near;
  net::Socket far;
};

int32_t ListenInWorld() {
  int32_t listener = -1;
  // setns changes the namespace of the calling thread only, so a short-lived thread enters it and
  // the main thread stays outside. A socket keeps the namespace it was created in, so it can be
  // bound from here afterwards.
  std::thread([&listener] {
    const base::Descriptor world(open("/run/netns/world", O_RDONLY | O_CLOEXEC));
    Require(setns(world.get(), CLONE_NEWNET) == 0);
    listener = kroNetSocket("server", KRO_NET_AF_INET, platform::kStream, 0);
  }).join();
  Require(kroNetBind(listener, &kServer, sizeof kServer) == 0 && kroNetListen(listener, 8) == 0);
  return listener;
}

Connection Connect() {
  static const int32_t listener = ListenInWorld();
  net::Socket near(kroNetSocket("client", KRO_NET_AF_INET, platform::kStream, 0));
  net::SetOption(near.get(), platform::kTcpLevel, platform::kNoDelay, 1);
  // The handshake finishes through the listener's queue, before anyone accepts, so one thread can
  // do both ends.
  Require(kroNetConnect(near.get(), &kServer, sizeof kServer) == 0);
  return {std::move(near), net::Socket(kroNetAccept(listener, nullptr, nullptr))};
}

template <auto kSend, auto kReceive>
void Transfer(benchmark::State& state, uint32_t size) {
  // Each pair of calls has its own connection, which its two sizes share.
  static const Connection connection = Connect();
  std::vector<char> block(size);
  for (auto _ : state) {
    // The whole block is sent before any of it is read, so it must fit into the sockets' buffers,
    // or a blocking send would never return.
    Require(kSend(connection.near.get(), block.data(), size, 0) == static_cast<int32_t>(size));
    for (uint32_t left = size; left > 0;) {
      // TCP may deliver a block in parts, such as 10,000 and then 6,384 of 16,384 bytes. Asking
      // only for what is left keeps the iterations apart.
      const auto received = kReceive(connection.far.get(), block.data(), left, 0);
      if (received > 0) left -= received;
    }
  }
}

// 100 connections, of which every tenth has a byte to read.
const std::vector<Connection>& Crowd() {
  static std::vector<Connection> crowd;
  while (crowd.size() < 100) {
    crowd.push_back(Connect());
    // Nobody reads these bytes, so the same ten sockets stay ready for every wait in both
    // benchmarks.
    if (crowd.size() % 10 == 0) kroNetSend(crowd.back().far.get(), "x", 1, 0);
  }
  return crowd;
}

void OurWait(benchmark::State& state) {
  const net::Socket set(kroNetEpollCreate("bench", 0));
  // The first element serves as the request while sockets are added; the waits then overwrite the
  // array with their results.
  KroNetEpollEvent events[100] = {{.events = KRO_NET_EPOLLIN}};
  for (const Connection& connection : Crowd()) {
    kroNetEpollControl(set.get(), KRO_NET_EPOLL_CTL_ADD, connection.near.get(), events);
  }
  for (auto _ : state) Require(kroNetEpollWait(set.get(), events, 100, -1) > 0);
}

void PlainWait(benchmark::State& state) {
  const base::Descriptor set(epoll_create1(0));
  epoll_event events[100] = {{EPOLLIN, {}}};
  for (const Connection& connection : Crowd()) {
    epoll_ctl(set.get(), EPOLL_CTL_ADD, connection.near.get(), events);
  }
  for (auto _ : state) Require(epoll_wait(set.get(), events, 100, -1) > 0);
}

}  // namespace

int main(int argc, char** argv) {
  Require(kroNetInit() == 0);
  Require(access("/run/netns/world", F_OK) == 0);
  Require(system("ip link set eth0 up && ip address add 10.7.0.2/24 dev eth0") == 0);
  for (uint32_t size : {100, 16384}) {
    const std::string work = "transfer of " + std::to_string(size) + " bytes";
    benchmark::RegisterBenchmark(("ours/" + work).c_str(), Transfer<kroNetSend, kroNetRecv>, size);
    benchmark::RegisterBenchmark(("the host's calls/" + work).c_str(), Transfer<send, recv>, size);
  }
  benchmark::RegisterBenchmark("ours/wait for 100 sockets", OurWait);
  benchmark::RegisterBenchmark("the host's calls/wait for 100 sockets", PlainWait);
  return RunAgainstPeers(argc, argv);
}
