// Tunnels through a proxy, and TLS sockets that serve several requests.

#include "http/client/client_fixture.h"
#include "lab/certificates.h"
#include "support/serve_tls.h"

namespace {

using testing::HasSubstr;

constexpr char kChallenge[] = "Proxy-Authenticate: Basic realm=\"r\"\r\n";

class HttpsTest : public ClientTest {
 protected:
  // Speaks TLS as "localhost", with a certificate that nobody trusts, and answers each request with
  // that request as the body.
  void Echo(Peer& peer) {
    ServeTls(peer, device_.folder() / "server",
             [](const std::string& request) { return Response(200, request); });
  }
  void MakeCertificate() {
    lab::WriteCredential(lab::MakeCertificate({.name = "localhost"}), device_.folder() / "server");
  }

  int32_t ConnectThrough(const ScriptedServer& proxy) {
    kroHttpSetProxy(template_, 1, 1, "127.0.0.1", proxy.port());
    return Connect("https://h.test");
  }

  void GiveProxyCredentials() {
    const auto answer = [](int32_t, KroHttpAuthType type, const char*, char* username,
                           char* password, int32_t, uint8_t**, uint32_t*, int32_t*, void*) {
      EXPECT_EQ(type, KRO_HTTP_AUTH_PROXY_BASIC);
      *username = 'u';
      *password = 'p';
      return 0;
    };
    kroHttpSetAuthInfoCallback(template_, answer, nullptr);
  }

  static uint32_t TlsError(int32_t id) {
    int32_t error = 1;
    uint32_t detail;
    EXPECT_EQ(kroHttpsGetSslError(id, &error, &detail), 0);
    return error;
  }
  static bool HasTls(int32_t id) {
    int32_t created = -1;
    EXPECT_EQ(kroHttpSslIsCtxCreated(id, &created), 0);
    return created == 1;
  }
};

TEST_F(HttpsTest, AProxyThatOpensNoTunnelGetsNothingMore) {
  const struct {
    std::string answer;
    uint32_t last_error;
    uint32_t tls_error;
  } cases[] = {
      {Response(403, "denied"), 0x80431075, 0x80435064},
      {Response(407, "", kChallenge), 0x80431075, 0x80435064},
      {Response(407, "", "Proxy-Authenticate:\r\n"), 0x80431075, 0x80435064},
      {Response(302, "", "Location: http://h.test/\r\nSet-Cookie: a=b\r\n"), 0x80431075,
       0x80435064},
      {"nonsense\r\n\r\n", 0x80431064, 0},
  };
  for (const auto& [answer, last_error, tls_error] : cases) {
    SCOPED_TRACE(answer);
    std::string received;
    ScriptedServer proxy([&received, bytes = answer](Peer& peer) {
      received = peer.ReadHeader();
      peer.Send(bytes);
      received += peer.ReadToEnd();
    });
    const int32_t request = NewPost(ConnectThrough(proxy), 6);
    kroHttpSetChunkedTransferEnabled(request, 1);
    EXPECT_EQ(Send(request, "secret"), 0x80431084);
    EXPECT_EQ(LastError(request), last_error);
    EXPECT_EQ(Status(request), last_error);
    EXPECT_EQ(TlsError(request), tls_error);
    ASSERT_TRUE(Eventually([&] { return proxy.closed() == 1; }));
    EXPECT_EQ(
        received,
        "CONNECT h.test:443 HTTP/1.1\r\nHost: h.test\r\nProxy-Connection: Keep-Alive\r\n\r\n");
  }
  KroHttpCookieStats cookies;
  EXPECT_EQ(kroHttpGetCookieStats(context_, &cookies), 0);
  EXPECT_EQ(cookies.number, 0);

  // The proxy of the last round has closed its port.
  const int32_t request = NewGet(Connect("http://h.test"));
  EXPECT_EQ(Send(request), 0x80431084);
  EXPECT_EQ(LastError(request), 0x8041013d);
}

TEST_F(HttpsTest, AChallengedTunnelOpensOnANewSocket) {
  MakeCertificate();
  ScriptedServer proxy([&](Peer& peer) {
    if (peer.ReadHeader().find("Proxy-Authorization: Basic dTpw") == std::string::npos) {
      peer.Send(Response(407, "who?", kChallenge));
      EXPECT_EQ(peer.ReadToEnd(), "");
      return;
    }
    peer.Send("HTTP/1.1 200 Connection established\r\n\r\n");
    Echo(peer);
  });
  GiveProxyCredentials();
  kroHttpsDisableOption(template_, KRO_SSL_OPTION_VERIFY_SERVER);
  const int32_t connection = ConnectThrough(proxy);
  for (int round = 0; round < 2; ++round) {
    EXPECT_EQ(Fetch(connection),
              "GET / HTTP/1.1\r\nHost: h.test\r\nUser-Agent: abc libhttp/1.61 (Varnholt)\r\n"
              "Connection: Keep-Alive\r\n\r\n");
  }
  EXPECT_EQ(proxy.connections(), 2);
  EXPECT_EQ(OpenSockets(), 1);
  EXPECT_EQ(TlsError(connection), 0u);
}

TEST_F(HttpsTest, AnUncheckedServerIsNotKeptForARequestThatChecks) {
  MakeCertificate();
  ScriptedServer server([&](Peer& peer) { Echo(peer); });
  const int32_t connection =
      kroHttpCreateConnection(template_, "localhost", "https", server.port(), 1);
  EXPECT_FALSE(HasTls(connection));
  const int32_t trusting = NewGet(connection);
  EXPECT_EQ(kroHttpsDisableOption(trusting, KRO_SSL_OPTION_VERIFY_SERVER), 0);
  ASSERT_EQ(Send(trusting), 0u);
  Body(trusting);
  EXPECT_TRUE(HasTls(trusting));

  EXPECT_EQ(Send(NewGet(connection)), 0x8095f00c);
  EXPECT_EQ(TlsError(connection), 0x8095f00a);
  EXPECT_FALSE(HasTls(connection));

  const auto accept = [](int32_t, uint32_t faults, const KroSslCert* const*, int32_t, void* seen) {
    *static_cast<uint32_t*>(seen) = faults;
    return 0;
  };
  uint32_t faults = 0;
  EXPECT_EQ(kroHttpsSetSslCallback(connection, accept, &faults), 0);
  EXPECT_THAT(Fetch(connection), HasSubstr("GET / "));
  EXPECT_EQ(faults, KRO_SSL_FAULT_UNKNOWN_ISSUER);
}

TEST_F(HttpsTest, TheSmallestPoolsOfAServiceHoldALoginATunnelAndADecoder) {
  MakeCertificate();
  const std::string text = Letters(60'000);
  ScriptedServer proxy([&](Peer& peer) {
    if (peer.ReadHeader().find("Proxy-Authorization") == std::string::npos) {
      peer.Send(Response(407, "", kChallenge));
      return;
    }
    peer.Send("HTTP/1.1 200 Connection established\r\n\r\n");
    ServeTls(peer, device_.folder() / "server", [&](const std::string& request) {
      if (request.starts_with("GET / ")) {
        return Response(301, "", "Location: https://other.test/" + Letters(500) + "\r\n");
      }
      return ChunkedResponse(Gzip(text), "Set-Cookie: a=" + Letters(1000) + "\r\n" + kGzipLine);
    });
  });
  const int32_t ssl_context = kroSslInit(0x20000);
  const int32_t context = kroHttpInit(net_pool_, ssl_context, 0x8000);
  template_ = kroHttpCreateTemplate(context, "abc", KRO_HTTP_VERSION_1_1, 0);
  GiveProxyCredentials();
  kroHttpsDisableOption(template_, KRO_SSL_OPTION_VERIFY_SERVER);
  const int32_t connection = ConnectThrough(proxy);
  for (int round = 0; round < 5; ++round) EXPECT_TRUE(Fetch(connection) == text) << round;
  EXPECT_EQ(kroHttpTerm(context), 0);
  EXPECT_EQ(kroSslTerm(ssl_context), 0);
}

TEST_F(HttpsTest, AContextWithoutTlsSendsNothingInItsPlace) {
  ScriptedServer server([](Peer& peer) { EXPECT_EQ(peer.ReadToEnd(), ""); });
  const int32_t context = kroHttpInit(net_pool_, 0, 0x8000);
  template_ = kroHttpCreateTemplate(context, "abc", KRO_HTTP_VERSION_1_1, 0);
  EXPECT_EQ(Send(NewGet(Connect("https://" + server.host()))), Code(ssl::kBadId));
  EXPECT_EQ(kroHttpTerm(context), 0);
}

TEST_F(HttpsTest, TunnelHandshakeAndBodyWorkWithoutBlocking) {
  MakeCertificate();
  ScriptedServer proxy([&](Peer& peer) {
    peer.ReadHeader();
    peer.Send("HTTP/1.1 200 Connection established\r\n\r\n");
    Echo(peer);
  });
  KroHttpEpollHandle handle;
  ASSERT_EQ(kroHttpCreateEpoll(context_, &handle), 0);
  const int32_t request = NewGet(ConnectThrough(proxy));
  kroHttpsDisableOption(request, KRO_SSL_OPTION_VERIFY_SERVER);
  kroHttpSetNonblock(request, 1);
  kroHttpSetEpoll(request, handle, nullptr);
  // One TLS record that is several times the receive buffer.
  const std::string filler = Letters(6000);
  kroHttpAddRequestHeader(request, "X", filler.c_str(), KRO_HTTP_HEADER_ADD);

  KroHttpNBEvent event;
  while (Send(request) == 0x80431082) {
    ASSERT_EQ(kroHttpWaitRequest(handle, &event, 1, 10'000'000), 1);
  }
  ASSERT_EQ(Status(request), 200u);
  std::string body;
  while (!body.ends_with("\r\n\r\n")) {
    ASSERT_EQ(kroHttpWaitRequest(handle, &event, 1, 10'000'000), 1) << body.size();
    char byte;
    ASSERT_EQ(kroHttpReadData(request, &byte, 1), 1);
    body += byte;
  }
  EXPECT_THAT(body, HasSubstr(filler));
}

}  // namespace
