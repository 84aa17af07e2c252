// Tests of the WebSocket client against the lab's online service, which uses WebSocket and TLS
// libraries that aren't ours.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <future>

#include "http/client/web_contexts.h"
#include "lab/ca_list.h"
#include "lab/online_service.h"
#include "net/libnet/library.h"
#include "net/libnet/resolver/dns_servers.h"
#include "net/libnet/resolver/resolver.h"
#include "net/libnet/resolver/scripted_server.h"
#include "net/libnet/socket.h"
#include "support/code.h"
#include "support/device.h"
#include "yn/websocket/websocket.h"
#include "yn/ynext/test_allocator.h"

namespace {

using testing::EndsWith;
using testing::HasSubstr;

class IndependentPeerTest : public testing::Test {
 protected:
  IndependentPeerTest() {
    lab::InstallCaList(device_.folder());
    lab::PlugIn(device_.folder());
    EXPECT_EQ(kroNetInit(), 0);
    EXPECT_EQ(contexts_.Open("pool", {0x4000, 0x40000, 0x20000}), 0);
  }
  ~IndependentPeerTest() override { kroYnWebSocketCloseConnection(handle_); }

  int32_t Connect(const char* host = "ws.yn.online.lab") {
    Open(host);
    return kroYnWebSocketConnect(handle_);
  }
  void Open(const char* host) {
    kroYnWebSocketCloseConnection(handle_);
    const KroYnWebSocketOpenParam param = {.allocator = memory_,
                                           .netMemId = contexts_.net_pool(),
                                           .sslCtxId = contexts_.ssl(),
                                           .scheme = KRO_YN_WEBSOCKET_SCHEME_WSS,
                                           .host = host,
                                           .port = 443,
                                           .path = "/yn/pushNotification",
                                           .protocol = "yn-pushpacket"};
    EXPECT_EQ(kroYnWebSocketOpenConnection(&param, &handle_), 0);
    const char* const names[] = {"Authorization", "X-Second"};
    const char* const values[] = {bearer_.c_str(), "2"};
    EXPECT_EQ(kroYnWebSocketSetHttpRequestHeader(handle_, 2, names, values), 0);
  }

  std::string Receive(KroYnWebSocketMessageType expected) {
    char buffer[8192];
    KroYnWebSocketMessageType type;
    uint32_t length = 0;
    EXPECT_EQ(kroYnWebSocketRecvMessage(handle_, sizeof buffer, buffer, &type, &length), 0);
    EXPECT_EQ(type, expected);
    return {buffer, length};
  }

  const std::string bearer_ = std::string("Bearer ") + lab::kAnnasAccessToken;
  TestDevice device_{lab::OnlineDeviceConf()};
  http::WebContexts contexts_;
  TestAllocator memory_;
  KroYnWebSocketHandle handle_ = 0;
};

TEST_F(IndependentPeerTest, ConnectsTalksAndCloses) {
  lab::OnlineService service;
  service.AddHeader("channel", "X-YN-SLEEP", "Anna");
  ASSERT_EQ(Connect(), 0);
  const auto request = service.Await("channel").at(0);
  EXPECT_EQ(request.target, "GET https://ws.yn.online.lab/yn/pushNotification");
  EXPECT_THAT(request.headers,
              EndsWith("Sec-WebSocket-Version: 13 | Authorization: " + bearer_ + " | X-Second: 2"));
  const char* value;
  uint32_t length;
  ASSERT_GT(kroYnWebSocketGetHttpResponseHeader(handle_, "x-yn-sleep", &value, &length), 0);
  EXPECT_EQ(std::string(value, length), "Anna");

  const std::string text = R"({"method":1002,"tranId":"t","x":")" + std::string(70001, 'x') + "\"}";
  ASSERT_GT(kroYnWebSocketSendTextMessage(handle_, text.c_str(), text.size()), 0);
  EXPECT_THAT(Receive(KRO_YN_WEBSOCKET_MESSAGE_TEXT), HasSubstr(R"("returnCode":0)"));
  EXPECT_TRUE(service.Requests("unbind").at(0).body == text);

  service.Send(std::string(8188, 'y'), 3);
  for (int i = 0; i < 3; ++i) {
    EXPECT_TRUE(Receive(KRO_YN_WEBSOCKET_MESSAGE_TEXT) == std::string(8188, 'y'));
  }
  ASSERT_EQ(kroYnWebSocketShutdown(handle_), 0);
  EXPECT_EQ(Receive(KRO_YN_WEBSOCKET_MESSAGE_CLOSE), "\x03\xe8");
}

TEST_F(IndependentPeerTest, ConnectsIfOneOfTheHostsAddressesWorks) {
  using namespace dns_bytes;
  lab::OnlineService service;
  QueryLog unused;
  ScriptedServer name_server(1, &unused, [](const ServedQuery& query) {
    // The first refuses connections, and the second ends them.
    query.Send(
        query.With({Record(kAskedName, kA, "\x7f\0\0\3"s), Record(kAskedName, kA, "\x7f\0\0\2"s),
                    Record(kAskedName, kA, "\x0a\x09\0\1"s)}));
  });
  KroNetDnsInfo info = {{net::Ipv4(127, 0, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&info, 0), 0);
  // Makes the address that works the last one. A new name server clears what is known about
  // addresses, so this comes after the first call that notices it.
  ASSERT_EQ(kroNetGetDnsInfo(&info, 0), 1);
  net::RateServer({net::Ipv4(10, 9, 0, 1)}, net::Rating::kUseless);
  const net::Socket listener(kroNetSocket("listener", KRO_NET_AF_INET, platform::kStream, 0));
  const KroNetSockaddrIn address = {.port = kroNetHtons(443), .address = net::Ipv4(127, 0, 0, 2)};
  ASSERT_EQ(kroNetBind(listener.get(), &address, sizeof address), 0);
  ASSERT_EQ(kroNetListen(listener.get(), 1), 0);
  auto accepted = std::async(std::launch::async, [&] {
    return kroNetSocketClose(kroNetAccept(listener.get(), nullptr, nullptr));
  });

  EXPECT_EQ(Connect(), 0);
  platform::AbortSocketForGood(listener.get());
  EXPECT_EQ(accepted.get(), 0);
}

TEST_F(IndependentPeerTest, LooksAgainForAHostThatItHasWaitedForInVain) {
  using namespace dns_bytes;
  lab::OnlineService service;
  QueryLog unused;
  std::atomic<bool> moved = false;
  ScriptedServer name_server(1, &unused, [&](const ServedQuery& query) {
    query.Send(query.With({Record(kAskedName, kA, moved ? "\x0a\x09\0\1"s : "\x7f\0\0\2"s, 3600)}));
  });
  const KroNetDnsInfo info = {{net::Ipv4(127, 0, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&info, 0), 0);
  const net::Socket listener(kroNetSocket("listener", KRO_NET_AF_INET, platform::kStream, 0));
  const KroNetSockaddrIn address = {.port = kroNetHtons(443), .address = net::Ipv4(127, 0, 0, 2)};
  ASSERT_EQ(kroNetBind(listener.get(), &address, sizeof address), 0);
  ASSERT_EQ(kroNetListen(listener.get(), 1), 0);

  Open("ws.yn.online.lab");
  auto result = std::async(std::launch::async, [&] { return kroYnWebSocketConnect(handle_); });
  const net::Socket silent(kroNetAccept(listener.get(), nullptr, nullptr));
  moved = true;
  EXPECT_EQ(kroYnWebSocketAbort(handle_), 0);
  EXPECT_LT(result.get(), 0);
  EXPECT_EQ(Connect(), 0);
}

TEST_F(IndependentPeerTest, SaysNothingToAServerThatItCannotTrust) {
  lab::OnlineService service;
  EXPECT_EQ(Connect("other.ws.yn.online.lab"), -1);
  const lab::Credential stranger = lab::MakeCertificate(
      {.name = "Stranger", .is_authority = true, .key = lab::MakeEllipticKey()});
  const auto stem = device_.folder() / "server";
  lab::WriteCredential(lab::MakeCertificate({.name = "ws.yn.online.lab", .issuer = &stranger}),
                       stem);
  service.ShowCertificate(stem);
  EXPECT_EQ(Connect(), -1);
  EXPECT_TRUE(service.Requests().empty());
}

}  // namespace
