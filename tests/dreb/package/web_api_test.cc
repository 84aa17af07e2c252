// Requests to the commerce service, and the queries for the content delivery network.
#include <gmock/gmock.h>

#include "common_lib/json/json_manager.h"
#include "dreb/base/base_fixture.h"
#include "dreb/base/http/http_client.h"
#include "dreb/package/cdn.h"
#include "dreb/package/yn_util.h"
#include "lab/ca_list.h"
#include "lab/tls_peer.h"
#include "net/libnet/library.h"
#include "net/libnet/resolver/dns_servers.h"
#include "support/device_settings.h"
#include "support/first_addresses.h"
#include "support/inbox.h"
#include "support/other_router.h"
#include "support/scripted_server.h"
#include "system/kernel/process.h"
#include "system/user_service/user_service.h"

namespace oru {
namespace {

using testing::EndsWith;
using testing::StartsWith;

constexpr int32_t kUser = 0x10000001;

class WebApiTest : public testing::Test {
 protected:
  explicit WebApiTest(const std::string& host = "localhost") : host_(host) {
    WriteSettings(device_,
                  "SystemSoftwareVersion = 1\nProductCode = 0x184\nOnlineEnvironment = yn\n"
                  "UserId[0] = 0x10000001\nUserAccountId[0] = 1\n");
    lab::InstallCaList(device_.folder());
    kroKernelRyxInit();
    kroUserServiceInitialize(nullptr);
    kroNetInit();
    jsonInit();
    EXPECT_EQ(OruHttp::init(-1, -1), 0);
  }
  ~WebApiTest() override { OruHttp::term(); }

  void Serve(Peer& peer) {
    const lab::Credential authority = lab::ListedAuthority(0);
    lab::TlsEnd tls(
        lab::MakeCertificate({.name = host_, .issuer = &authority, .key = authority.key}));
    tls.Attach(base::Descriptor(dup(peer.socket())));
    if (!tls.Handshake()) return;
    std::string request = tls.ReceiveRecord();
    if (request.starts_with("POST")) request += tls.ReceiveRecord();
    requests_.Put(request);
    tls.Send(answers_.Next(1).at(0));
  }
  std::string Asked() { return requests_.Next(1).at(0); }

  const std::string host_;
  Inbox<std::string> requests_;
  Inbox<std::string> answers_;
  ScriptedServer server_{[this](Peer& peer) { Serve(peer); }};
  TestDevice device_{"commerce_host = " + host_ + ":" + std::to_string(server_.port())};
  EngineBase base_{device_};
};

TEST_F(WebApiTest, AsksForAnEntitlement) {
  answers_.Put(Response(200, R"({"entitlement_type":5,"id":"E","game_meta":{"name":"Demo"},
      "entitlement_attributes":[null,{"platform_id":"other","reference_package_url":"no"},
        {"platform_id":"kx9","reference_package_url":"yes","package_file_size":5000000000}]})"));
  OruYnEntitlement found;
  ASSERT_EQ(OruYnUtil::getEntitlement(kUser, "../a?b", found, nullptr), 0);
  EXPECT_THAT(Asked(), StartsWith("GET /commerce/api/v100/users/me/internal_entitlements/"
                                  "..%2Fa%3Fb?fields=game_meta HTTP/1.1"));
  EXPECT_EQ(found.type, 5u);
  EXPECT_EQ(found.name, "Demo");
  EXPECT_EQ(found.package_url, "yes");
  EXPECT_EQ(found.package_size, 5'000'000'000u);
}

TEST_F(WebApiTest, OnlyAWholeAnswerOrNoneIsSuccess) {
  const std::pair<std::string, uint32_t> cases[] = {
      {Response(200), 0},
      {Response(200, R"({"id":"E","pro)"), 0x80848101},
      {Response(404, R"({"error":1})"), 0x80990027},
      {Response(500), 0x80990027},
  };
  for (const auto& [answer, result] : cases) {
    answers_.Put(answer);
    OruYnEntitlement found;
    EXPECT_EQ(Code(OruYnUtil::getEntitlement(kUser, "E", found, nullptr)), result) << answer;
  }
}

class TwoServersTest : public WebApiTest {
 protected:
  TwoServersTest() : WebApiTest("commerce.lab") {}
};

TEST_F(TwoServersTest, TheNextRequestAvoidsTheOneThatIsOutOfOrder) {
  lab::Run("ip address add 10.7.0.50/24 dev eth0 && ip link set eth0 up");
  const OtherRouter router("10.7.0.50",
                           "--address=/commerce.lab/127.0.0.1 --address=/commerce.lab/127.0.0.2");
  const KroNetDnsInfo servers = {{net::Ipv4(10, 7, 0, 1), 0}};
  ASSERT_GE(kroNetSetDnsInfo(&servers, 0), 0);
  // Only the first address has a server.
  for (const auto& [status, works] : {std::pair(404, true), std::pair(503, false)}) {
    answers_.Put(Response(status, "{}"));
    OruYnEntitlement found;
    EXPECT_EQ(Code(OruYnUtil::getEntitlement(kUser, "E", found, nullptr)), 0x80990027);
    EXPECT_EQ(FirstAddresses("commerce.lab").contains(net::Ipv4(127, 0, 0, 1)), works) << status;
  }
}

TEST_F(WebApiTest, ListsAndUpdatesNotifications) {
  answers_.Put(Response(200, R"({"totalResults":3,"notifications":[{"entitlementId":"a"},
                                {"entitlementId":"b"},{"entitlementId":"c"}]})"));
  OruYnRemoteNotification detail;
  ASSERT_EQ(OruYnUtil::getNotificationDetail(kUser, detail, "new&", 0, 2, nullptr), 0);
  EXPECT_THAT(Asked(),
              testing::HasSubstr("download?platformString=kx9&size=2&start=0&status=new%26 "));
  EXPECT_EQ(detail.total_results, 3u);
  EXPECT_EQ(detail.notifications.back().entitlement_id, "b");

  answers_.Put(Response(200, "{}"));
  ASSERT_EQ(OruYnUtil::updateNotificationStatus(kUser, "done", "E", 7, nullptr), 0);
  EXPECT_THAT(Asked(), EndsWith(R"({"notifications":[{"entitlementId":"E","platformString":"kx9",)"
                                R"("reasonCode":"07","status":"done"}]})"));
}

TEST_F(WebApiTest, DescribesADownload) {
  orustring game, patch, nobodys;
  EXPECT_EQ(OruCdn::getCdnQueryGamePkg(kUser, game), 0);
  EXPECT_EQ(game,
            "country=&downloadType=ob&q="
            "cd2662154e6d76b2b2b92e70c0cac3ccf534f9b74eb5b89819ec509083d00a50");
  EXPECT_EQ(OruCdn::getCdnQueryGamePatch(patch), 0);
  EXPECT_EQ(patch, "downloadType=ob&product=0184");
  EXPECT_EQ(Code(OruCdn::getCdnQueryGamePkg(kUser + 1, nobodys)), 0x80960105);
}

TEST_F(WebApiTest, RewritesOnlyAManifestBelowP) {
  orustring url = "http://h:8080/a/p/m.json?x=1";
  EXPECT_EQ(OruYnDebugUT::fakeFinalizedPackageManifest(url), 1);
  EXPECT_EQ(url, "http://h:8080/a/f/m.json?x=1");
  for (const char* other :
       {"http://h/a/p/m.xml", "http://h/p/q/m.json", "ftp://h/p/m.json", "http://h/m.json"}) {
    EXPECT_EQ(OruYnDebugUT::fakeFinalizedPackageManifest(url = other), 0);
    EXPECT_EQ(url, other);
  }
}

}  // namespace
}  // namespace oru
