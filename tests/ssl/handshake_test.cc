// What the client sends in a handshake, as the openssl command sees it.
#include <regex>

#include "ssl_fixture.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

class HandshakeTest : public SslTest {
 protected:
  HandshakeTest() { Write("server", good_server_); }

  // Returns what the server has printed.
  std::string Shake(const std::string& options, uint32_t expected, int32_t version = 0,
                    const std::string& name = "localhost") {
    OpensslServer server(options);
    {
      const Client client(context_, server.port, name);
      kroSslDisableOption(client.id, KRO_SSL_OPTION_HOST_NAME);
      kroSslSetSslVersion(client.id, version);
      EXPECT_EQ(kroSslConnect(client.id), ErrorCode(expected));
    }
    server.Wait();
    return server.output();
  }

  int32_t LoadIdentity(const std::string* certificate, const std::string* key) {
    const KroSslPem parts[] = {certificate ? PemOf(*certificate) : KroSslPem(),
                               key ? PemOf(*key) : KroSslPem()};
    return kroSslLoadCert(context_, 0, nullptr, certificate ? &parts[0] : nullptr,
                          key ? &parts[1] : nullptr);
  }
};

TEST_F(HandshakeTest, OffersFourSuitesAndTheServersName) {
  const std::string trace = Shake("-trace", 0, 0, "localhost.");
  const std::string hello = trace.substr(0, trace.find("ServerHello"));
  EXPECT_THAT(hello, HasSubstr("client_version=0x303"));
  std::vector<std::string> suites;
  const std::regex suite(R"(\{0x(..), 0x(..)\})");
  for (std::sregex_iterator i(hello.begin(), hello.end(), suite), end; i != end; ++i) {
    suites.push_back(i->format("$1$2"));
  }
  // OpenSSL has neither RC4 (0004, 0005) nor 3DES (000A) any more.
  EXPECT_THAT(suites, ElementsAre("002F", "003C", "0035", "003D", "00FF"));
  EXPECT_THAT(hello, HasSubstr("server_name(0), length=14"));
  EXPECT_THAT(hello, HasSubstr("localhost"));

  EXPECT_THAT(Shake("-trace", 0, 0, "127.0.0.1"), Not(HasSubstr("server_name")));
}

TEST_F(HandshakeTest, KeepsToItsVersions) {
  EXPECT_THAT(Shake("", 0), HasSubstr("Protocol version: TLSv1.2\n"));
  EXPECT_THAT(Shake("", 0, KRO_SSL_VERSION_TLS_1_1), HasSubstr("Protocol version: TLSv1.1\n"));
  EXPECT_THAT(Shake("", 0, KRO_SSL_VERSION_TLS_1_0), HasSubstr("Protocol version: TLSv1\n"));
  EXPECT_THAT(Shake("", 0x80951d00, KRO_SSL_VERSION_SSL_3_0), Not(HasSubstr("ESTABLISHED")));
  Shake("-tls1_3", 0x8095f010);
  Shake("-cipher ECDHE", 0x8095f010);
}

TEST_F(HandshakeTest, ShowsItsIdentityWhenAsked) {
  const lab::Credential authority = MakeAuthority("Clients");
  const lab::Credential own = MakeLeaf(&authority, {.name = "console"});
  Write("clients", authority);
  const std::string demand = "-Verify 1 -verify_return_error -CAfile clients.pem -nameopt RFC2253";
  Shake(demand, 0x8095f010);

  ASSERT_EQ(LoadIdentity(&own.certificate, nullptr), 0);
  Shake(demand, 0x8095f004);
  ASSERT_EQ(LoadIdentity(nullptr, &own.key), 0);
  EXPECT_THAT(Shake(demand, 0), HasSubstr("Peer certificate: CN=console"));
  EXPECT_THAT(Shake(demand, 0, KRO_SSL_VERSION_TLS_1_0), HasSubstr("Verification: OK"));

  Write("own", own);
  const std::string encrypted = OutputOf("openssl pkey -in own.key -aes128 -passout pass:word");
  for (const std::string& key : {authority.key, encrypted, std::string("no key")}) {
    ASSERT_EQ(LoadIdentity(nullptr, &key), 0);
    Shake(demand, 0x80951d00);
  }
  ASSERT_EQ(kroSslUnloadCert(context_), 0);
  Shake(demand, 0x8095f010);
}

}  // namespace
