// The proxy of the network settings, with network control running.

#include <gmock/gmock.h>

#include "http/client/http.h"
#include "net/netctl/netctl_fixture.h"
#include "support/scripted_server.h"

namespace {

using testing::ElementsAre;
using testing::StartsWith;

using SystemProxyTest = NetCtlTest;

TEST_F(SystemProxyTest, IsAskedForEachRequestUnlessTheCallerHasChosen) {
  ScriptedServer server({Response(200), Response(200), Response(200)});
  ScriptedServer proxy({Response(200, "", "Proxy-Connection: Keep-Alive\r\n")});
  SettingChanges settings = StaticEthernet("10.7.0.7");
  settings.insert({{"EthernetProxyEnabled", "1"},
                   {"EthernetProxyServer", "http://127.0.0.1/"},
                   {"EthernetProxyPort", std::to_string(proxy.port())}});
  Init(settings);
  const int32_t context = kroHttpInit(0, 0, 0x10000);
  const int32_t maker = kroHttpCreateTemplate(context, "", KRO_HTTP_VERSION_1_1, 1);
  const int32_t following = kroHttpCreateConnectionWithURL(maker, server.Url().c_str(), 1);
  const int32_t direct = kroHttpCreateConnectionWithURL(maker, server.Url().c_str(), 1);
  kroHttpSetProxy(direct, 0, 0, "", 0);
  const auto get = [](int32_t connection, const char* path) {
    const int32_t request = kroHttpCreateRequest(connection, KRO_HTTP_METHOD_GET, path, 0);
    EXPECT_EQ(kroHttpSendRequest(request, nullptr, 0), 0) << path;
  };

  get(following, "/before");
  ASSERT_TRUE(Connects(kroNetCtlConnectHul()));
  get(following, "/during");
  get(direct, "/chosen");
  ASSERT_TRUE(Disconnects());
  get(following, "/after");
  EXPECT_THAT(proxy.requests(), ElementsAre(StartsWith("GET " + server.Url("/during "))));
  EXPECT_THAT(server.requests(), ElementsAre(StartsWith("GET /before "), StartsWith("GET /chosen "),
                                             StartsWith("GET /after ")));
  kroHttpTerm(context);
}

}  // namespace
