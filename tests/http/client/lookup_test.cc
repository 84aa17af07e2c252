// Host names of requests, against a router.

#include <netinet/in.h>
#include <sys/socket.h>

#include "base/descriptor.h"
#include "http/client/client_fixture.h"
#include "http/client/exchange.h"
#include "http/client/web_contexts.h"
#include "lab/network_lab.h"
#include "net/libnet/resolver/dns_servers.h"
#include "support/first_addresses.h"
#include "support/other_router.h"
#include "support/serve_tls.h"

namespace {

using LookupTest = ClientTest;

TEST_F(LookupTest, TheWaitSaysHowItHasEnded) {
  lab::Run("ip address add 10.7.0.50/24 dev eth0 && ip link set eth0 up");
  lab::AwaitLink("srv0");
  const KroNetDnsInfo servers = {{net::Ipv4(10, 7, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  KroHttpEpollHandle handle;
  ASSERT_EQ(kroHttpCreateEpoll(context_, &handle), 0);
  kroHttpSetNonblock(template_, 1);
  kroHttpSetEpoll(template_, handle, nullptr);
  const auto events_of = [&](int32_t request) {
    EXPECT_EQ(Send(request), 0x80431082);
    KroHttpNBEvent event = {};
    EXPECT_EQ(kroHttpWaitRequest(handle, &event, 1, 30'000'000), 1);
    EXPECT_EQ(event.id, request);
    return event.events;
  };

  const int32_t refused = NewGet(Connect("http://unknown.lab"));
  EXPECT_EQ(events_of(refused), KRO_HTTP_NB_EVENT_RESOLVER_ERR);
  EXPECT_EQ(LastError(refused), 0x80436009);
  EXPECT_EQ(Send(refused), 0x80436009);
  EXPECT_EQ(OpenSockets(), 1) << "the handle alone";

  const int32_t found = NewGet(Connect("http://router.lab:53"));
  EXPECT_EQ(events_of(found), KRO_HTTP_NB_EVENT_RESOLVED);
  EXPECT_EQ(Send(found), 0x80431082);
}

TEST_F(LookupTest, AServerThatBreaksOffTheHandshakeCostsNoRequest) {
  lab::Run("ip address add 10.7.0.50/24 dev eth0 && ip link set eth0 up");
  lab::AwaitLink("srv0");
  const OtherRouter router("10.7.0.50",
                           "--address=/two.lab/127.0.0.1 --address=/two.lab/127.0.0.2");
  const KroNetDnsInfo servers = {{net::Ipv4(10, 7, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  const std::filesystem::path stem = device_.folder() / "server";
  lab::WriteCredential(lab::MakeCertificate({.name = "two.lab"}), stem);
  kroHttpsDisableOption(template_, KRO_SSL_OPTION_VERIFY_SERVER);
  ScriptedServer server(
      [&](Peer& peer) { ServeTls(peer, stem, [](const std::string&) { return Response(200); }); });
  const base::Descriptor other(socket(AF_INET, SOCK_STREAM, 0));
  const sockaddr_in address = {AF_INET, htons(server.port()), {htonl(INADDR_LOOPBACK + 1)}, {}};
  ASSERT_EQ(bind(other.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  ASSERT_EQ(listen(other.get(), 1), 0);

  FirstAddresses("two.lab");  // from now on, the ratings of this name server's addresses count
  net::RateServer({net::Ipv4(127, 0, 0, 1)}, net::Rating::kUseless);
  const std::jthread break_off([&] { close(accept(other.get(), nullptr, nullptr)); });
  const int32_t request = NewGet(Connect("https://two.lab:" + std::to_string(server.port())));
  EXPECT_EQ(Send(request), 0u);
  EXPECT_EQ(Status(request), 200u);
}

// The process can have only 32 pools, so the rounds below fail if each leaves one behind.
TEST_F(LookupTest, ContextsThatEndUnderALookupLoseNoPool) {
  const base::Descriptor silent(socket(AF_INET, SOCK_DGRAM, 0));
  const sockaddr_in address = {AF_INET, htons(53), {htonl(INADDR_LOOPBACK)}, {}};
  ASSERT_EQ(bind(silent.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
  const KroNetDnsInfo servers = {{net::Ipv4(127, 0, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  for (int round = 0; round < 40; ++round) {
    http::WebContexts contexts;
    ASSERT_EQ(contexts.Open("lookup", {.net_pool = 0x4000, .ssl = 0x20000, .http = 0x20000}), 0)
        << round;
    http::Exchange exchange;
    const int32_t settings = kroHttpCreateTemplate(contexts.http(), "abc", KRO_HTTP_VERSION_1_1, 0);
    ASSERT_EQ(exchange.Open(settings, KRO_HTTP_METHOD_GET, "http://unknown.lab"), 0);
    const std::jthread asker([&] { EXPECT_LT(exchange.Send(), 0); });
    char query[512];
    ASSERT_GT(recv(silent.get(), query, sizeof query, 0), 0);
    contexts.Close();
  }
}

}  // namespace
