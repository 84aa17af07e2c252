// Servers and proxies that ask for a user name and a password.
#include "http/servers/web_fixture.h"
#include "net/netctl/netctl.h"
#include "support/sample_settings.h"
#include "system/regmgr/regmgr.h"

namespace {

using testing::ElementsAre;
using testing::EndsWith;

struct User {
  std::string password = "secret";
  int questions = 0;
};

const KroHttpAuthInfoCallback kAskUser = [](int32_t, auto, const char* realm, char* name,
                                            char* password, auto, auto, auto, auto* save,
                                            void* argument) -> int32_t {
  User& user = *static_cast<User*>(argument);
  EXPECT_STREQ(realm, "lab");
  ++user.questions;
  strcpy(name, "user");
  strcpy(password, user.password.c_str());
  *save = 1;
  return 0;
};

class CredentialsTest : public WebFixture {
 protected:
  void SetUp() override {
    WebFixture::SetUp();
    ASSERT_EQ(kroHttpSetAuthInfoCallback(client_.settings, kAskUser, &user_), 0);
  }

  int32_t ThroughProxy(const std::string& url) {
    const int32_t connection = client_.Connection(url);
    EXPECT_EQ(kroHttpSetProxy(connection, 1, 0, "127.0.0.1", 3128), 0);
    return connection;
  }

  User user_;
};

TEST_F(CredentialsTest, BasicOnesGoUnaskedToDeeperPaths) {
  Serve("private/a", "one");
  Serve("private/deeper/b", "two");
  const int32_t connection = client_.Connection(kPlain);
  EXPECT_EQ(Get(connection, "/private/a"), Ok("one"));
  EXPECT_EQ(Get(connection, "/private/deeper/b"), Ok("two"));
  EXPECT_THAT(nginx_.Log(3),
              ElementsAre("GET /private/a 401", "GET /private/a 200", "GET /private/deeper/b 200"));
  EXPECT_EQ(user_.questions, 1);
}

TEST_F(CredentialsTest, ApacheAcceptsOurDigest) {
  const auto apache = lab::WebServer::Apache(folder_);
  Serve("dir/a", "text");
  const int32_t connection = client_.Connection("http://localhost:8081");
  user_.password = "wrong";
  EXPECT_THAT(Get(connection, "/dir/a"), HasStatus(401));
  user_.password = "secret";
  EXPECT_EQ(Get(connection, "/dir/a"), Ok("text"));
  EXPECT_EQ(Get(connection, "/dir/a?query=1"), Ok("text"));
}

class ProxyTest : public CredentialsTest {
 protected:
  const lab::WebServer squid_ = lab::WebServer::Squid(folder_);
};

TEST_F(ProxyTest, PassesPlainRequestsAndTunnelsAfterAChallenge) {
  EXPECT_EQ(Get(ThroughProxy(kPlain), "/ok"), Ok("ok"));
  ASSERT_EQ(kroHttpAuthCacheFlush(client_.http), 0);
  const int32_t tunnel = ThroughProxy(kTls);
  EXPECT_EQ(Get(tunnel, "/ok"), Ok("ok"));
  EXPECT_EQ(Get(tunnel, "/ok"), Ok("ok"));
  // A tunnel is logged when it ends.
  ASSERT_EQ(kroHttpDeleteConnection(tunnel), 0);
  EXPECT_THAT(squid_.Log(4),
              ElementsAre("GET http://localhost:8080/ok 407", "GET http://localhost:8080/ok 200",
                          "CONNECT localhost:8443 407", "CONNECT localhost:8443 200"));
}

TEST_F(ProxyTest, ChallengesLeaveNoDescriptorsBehind) {
  const auto challenged = [&](const char* url) {
    ASSERT_EQ(kroHttpAuthCacheFlush(client_.http), 0);
    const int32_t connection = ThroughProxy(url);
    ASSERT_EQ(Get(connection, "/ok"), Ok("ok"));
    ASSERT_EQ(kroHttpDeleteConnection(connection), 0);
  };
  challenged(kTls);
  const auto descriptors = OpenDescriptors();
  for (int i = 0; i < 500 && !HasFailure(); ++i) challenged(i % 2 == 0 ? kTls : kPlain);
  EXPECT_EQ(OpenDescriptors(), descriptors);
  EXPECT_EQ(user_.questions, 501);
}

TEST_F(ProxyTest, NoTlsBeginsAfterARefusal) {
  Recorder recorder(folder_, 3128);
  const int32_t connection = client_.Connection("https://localhost:8444");
  ASSERT_EQ(kroHttpSetProxy(connection, 1, 0, "127.0.0.1", 8090), 0);
  const Request request(connection, "/ok");
  EXPECT_EQ(request.Finish(), Failure(0x80431084));
  int32_t error = 0;
  EXPECT_EQ(kroHttpGetLastErrno(request.id, &error), 0);
  EXPECT_EQ(error, base::ErrorCode(0x80431075));
  EXPECT_THAT(recorder.Finish(), EndsWith("\r\n\r\n"));
  EXPECT_THAT(squid_.Log(1), ElementsAre("CONNECT localhost:8444 403"));

  user_.password = "wrong";
  EXPECT_EQ(Get(ThroughProxy(kTls), "/ok"), Failure(0x80431084));
}

TEST_F(ProxyTest, TakesTheProxyOfTheNetworkSettings) {
  const int32_t settings = kroHttpCreateTemplate(client_.http, "lab", KRO_HTTP_VERSION_1_1, 1);
  const auto get = [&] { return Get(kroHttpCreateConnectionWithURL(settings, kPlain, 1), "/ok"); };
  EXPECT_EQ(get(), Ok("ok")) << "without network control";

  MakeSampleDevice(device_, {{"EthernetProxyEnabled", "1"},
                             {"EthernetProxyServer", "http://127.0.0.1/"},
                             {"EthernetProxyPort", "3128"}});
  kroRegMgrModuleStart();
  ASSERT_EQ(kroNetCtlInitHul(0x4000, 20, 0x4000, 20, nullptr), 0);
  ASSERT_EQ(kroNetCtlConnectWithRetryHul(), 0);
  lab::Await("ip address | grep -q 10.7.0.50");
  EXPECT_THAT(get(), HasStatus(407));
  EXPECT_EQ(kroNetCtlTermHul(), 0);
}

}  // namespace
