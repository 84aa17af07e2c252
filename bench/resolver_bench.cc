// Name lookups compared with c-ares, both from the same dnsmasq. The times are those of the asking
// thread. c-ares has no cache before version 1.23: with an older one, "cached" shows what a cache
// saves.
#include <ares.h>
#include <benchmark/benchmark.h>
#include <netdb.h>
#include <poll.h>
#include <unistd.h>

#include <cstdlib>

#include "net/libnet/library.h"
#include "net/libnet/pool.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/libnet/resolver/resolver.h"
#include "peer_ratio.h"

namespace {

// The server ends with this process. It doesn't allow the first name to be cached.
constexpr char kStartServer[] =
    "exec 2>&1 setpriv --pdeathsig KILL dnsmasq --no-daemon --conf-file=/dev/null --no-hosts "
    "--no-resolv"
    " --bind-interfaces --listen-address=127.0.0.1 --host-record=uncached.lab,10.1.2.3,0"
    " --host-record=cached.lab,10.1.2.3,3600";

void Require(bool fact) {
  if (!fact) abort();
}

void Ours(benchmark::State& state, const char* host) {
  const int32_t pool = kroNetPoolCreate("bench", 4096, 0);
  const int32_t resolver = kroNetResolverCreate("bench", pool, 0);
  KroNetInAddr address;
  for (auto _ : state) Require(kroNetResolverStartNtoa(resolver, host, &address, 0, 0, 0) == 0);
  kroNetResolverDestroy(resolver);
  kroNetPoolDestroy(pool);
}

void Peer(benchmark::State& state, const char* host) {
  ares_channel channel;
  ares_options options = {};
  options.lookups = const_cast<char*>("b");  // no hosts file
  Require(ares_init_options(&channel, &options, ARES_OPT_LOOKUPS | ARES_OPT_DOMAINS) == 0);
  Require(ares_set_servers_csv(channel, "127.0.0.1") == 0);
  const auto on_end = [](void* ended, int status, int, hostent*) {
    Require(status == ARES_SUCCESS);
    *static_cast<bool*>(ended) = true;
  };
  for (auto _ : state) {
    bool ended = false;
    ares_gethostbyname(channel, host, AF_INET, on_end, &ended);
    while (!ended) {
      pollfd readable = {-1, POLLIN, 0};
      ares_getsock(channel, &readable.fd, 1);
      Require(poll(&readable, 1, 2000) == 1);
      ares_process_fd(channel, readable.fd, ARES_SOCKET_BAD);
    }
  }
  ares_destroy(channel);
}

}  // namespace

int main(int argc, char** argv) {
  Require(kroNetInit() == 0);
  Require(access("/run/netns/world", F_OK) == 0);
  FILE* const server = popen(kStartServer, "r");
  Require(getc(server) != EOF);  // by the time it prints something, it is listening
  const KroNetDnsInfo info = {{net::Ipv4(127, 0, 0, 1)}};
  kroNetSetDnsInfo(&info, 0);

  benchmark::RegisterBenchmark("ours/name look-up", Ours, "uncached.lab");
  benchmark::RegisterBenchmark("c-ares/name look-up", Peer, "uncached.lab");
  benchmark::RegisterBenchmark("ours/cached name look-up", Ours, "cached.lab");
  benchmark::RegisterBenchmark("c-ares/cached name look-up", Peer, "cached.lab");
  return RunAgainstPeers(argc, argv);
}
