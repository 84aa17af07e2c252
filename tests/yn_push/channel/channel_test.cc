// The lookups and the connection, against the lab's online service.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "lab/online_service.h"
#include "support/code.h"
#include "support/running_manager.h"
#include "yn_push/channel/access_token.h"
#include "yn_push/channel/connection.h"
#include "yn_push/channel/lookups.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/network.h"
#include "yn_push/channel/protocol.h"

namespace kro::yn::push {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr KroYnOnlineId kAnna = {"Anna", 0, {}};
constexpr int32_t kCancelled = KRO_YN_PUSH_ERROR_ABORTED;
const std::string kBearer = std::string("Authorization: Bearer ") + lab::kAnnasAccessToken;

std::string Hex(int32_t result) { return (std::ostringstream() << std::hex << result).str(); }

std::string Joined(const KroYnOnlineId* ids, int32_t count) {
  std::string text;
  for (const KroYnOnlineId& id : std::span(ids, count))
    text += std::string(id.data, strnlen(id.data, 16)) + "|";
  return text;
}

class ChannelTest : public testing::Test {
 protected:
  void SetUp() override {
    MakeSignedInDevice(device_, {Anna()});
    lab::PlugIn(device_.folder());
    manager_.emplace();
    ASSERT_EQ(ChooseProtocolConfig(), 0);
    ASSERT_EQ(kroYnPushMemoryInit(0x80000), 0);
    ASSERT_EQ(NetInit(), 0);
    ASSERT_EQ(handle_.Init(), 0);
  }

  void TearDown() override {
    NetTerm();
    EXPECT_EQ(GetHttpCtxId(), -1);
    uint32_t stat[3];
    ASSERT_EQ(kroYnPushMemoryGetStat(stat), 0);
    EXPECT_EQ(stat[2], 0);
    kroYnPushMemoryTerm();
  }

  // Returns the base address, or the error code.
  std::string BaseUrl(const char* service = "pushNotification") {
    ServiceBaseUrl url;
    const int32_t result = ServiceBaseUrl::GetServiceBaseUrl(&handle_, service, kAnna, &url);
    return result == 0 ? url.GetStr() : Hex(result);
  }
  // Returns the server's host or the error code, and the retry interval, which was 7 before the
  // call.
  std::string Server(const char* base_url = "https://push.yn.online.lab/p//") {
    ServerAddr server;
    uint32_t retry = 7;
    const int32_t result = ServerAddr::GetServerAddr(&handle_, base_url, kAnna, &server, &retry);
    return (result == 0 ? server.GetStr() : Hex(result)) + " " + std::to_string(retry);
  }
  int32_t Connect(Connection& connection) {
    return connection.Connect(&handle_, &kAnna, "ws.yn.online.lab", &users_);
  }

  TestDevice device_{lab::OnlineDeviceConf()};
  lab::OnlineService service_;
  std::optional<RunningManager> manager_;
  Handle handle_;
  Connection::BindUserInfo users_;
};

TEST_F(ChannelTest, AsksForTheBaseUrl) {
  service_.AddHeader("base", "Set-Cookie", "of=a-gateway");
  EXPECT_EQ(BaseUrl(), "https://push.yn.online.lab");
  const auto request = service_.Requests("base").at(0);
  EXPECT_EQ(request.target,
            "GET https://base.yn.online.lab/asm/v1/apps/me/baseUrls/pushNotification");
  EXPECT_THAT(request.headers, HasSubstr(kBearer));

  const std::tuple<int, std::string, std::string> cases[] = {
      {200, R"({"url":"a","url":"b"})", "b"},
      {201, R"({"x":")" + std::string(5000, ',') + R"(","url":"late"})", "late"},
      {200, R"({"url":5})", "8055a005"},
      {200, R"({"url":null})", "8055a000"},
      {200, R"({"x":{"url":"a"}})", "8055a025"},
      {200, "", "8055a025"},
      {404, R"({"url":"a"})", "82f00194"},
      {400, R"({"error":{"code":1234}})", "820004d2"},
  };
  for (const auto& [status, text, expected] : cases) {
    service_.Answer("base", status, text);
    EXPECT_EQ(BaseUrl(), expected) << text.substr(0, 50);
  }
  EXPECT_THAT(service_.Requests("base").back().headers, Not(HasSubstr("a-gateway")));

  const std::string long_name(200, 's');
  service_.Answer("/asm/v1/apps/me/baseUrls/" + long_name, 200, R"({"url":"whole"})");
  EXPECT_EQ(BaseUrl(long_name.c_str()), "whole");
}

TEST_F(ChannelTest, AsksForTheServer) {
  EXPECT_EQ(Server(), "ws.yn.online.lab 0");
  const auto request = service_.Requests("server").at(0);
  EXPECT_EQ(request.target, "GET https://push.yn.online.lab/p/yn/serveraddr?version=1.1");
  EXPECT_THAT(request.headers, HasSubstr(kBearer));
  EXPECT_EQ(Server("http://push.yn.online.lab"), "80431061 7") << "the token stays on https";
  EXPECT_EQ(service_.Requests("server").size(), 1u);
  EXPECT_EQ(Server("//"), "80559e11 7");

  const std::tuple<int, std::string, std::string> cases[] = {
      {503, R"({"error":{"code":1234,"message":"a, b","retryInterval":120}})", "820004d2 120"},
      {503, R"({"error":{"retryInterval":4295,"code":0}})", "82000000 4295"},
      {503, "{}", "82f001f7 0"},
      {201, R"({"fqdn":"a"})", "82f000c9 0"},
      {600, "{}", "82ffffff 0"},
      {400, R"({"error":{"code":12582912}})", "82ffffff 0"},
      {400, R"({"error":{"code":-2}})", "82ffffff 0"},
      {400, R"({"error":{"code":1,"retryInterval":"soon"}})", "82000001 0"},
      {400, R"({"error":{"retryInterval":5,"code":"x"}})", "8055800e 5"},
      {400, R"({"fqdn":null,"error":{"code":null,"retryInterval":null}})", "82f00190 0"},
      {200, "{}", "8055a005 0"},
      {200, R"({"fqdn":null})", "8055a005 0"},
      {200, R"({"fqdn":5})", "8055a005 0"},
  };
  for (const auto& [status, text, expected] : cases) {
    service_.Answer("server", status, text);
    EXPECT_EQ(Server(), expected) << text;
  }
}

TEST_F(ChannelTest, NoTokenGoesToAServerWithAnotherName) {
  const char* const host = "other.ws.yn.online.lab";
  EXPECT_THAT(Server((std::string("https://") + host).c_str()), testing::StartsWith("8"));
  EXPECT_LT(Connection().Connect(&handle_, &kAnna, host, &users_), 0);
  EXPECT_TRUE(service_.Requests("server").empty() && service_.Requests("channel").empty());
}

TEST_F(ChannelTest, CarriesPacketsAndDropsWhatIsNone) {
  Connection connection;
  ASSERT_EQ(Connect(connection), 0);
  EXPECT_THAT(
      service_.Requests("channel").at(0).headers,
      testing::EndsWith("Sec-WebSocket-Protocol: yn-pushpacket | Sec-WebSocket-Version: 13 | " +
                        kBearer + " | X-YN-PROTOCOL-VERSION: 1.1 | X-YN-RECONNECTION: true"));
  EXPECT_EQ(users_.activeCount + users_.sleepCount, 0);

  IntrusivePtr<PushPacket> packet;
  YnAccessToken token;
  ASSERT_EQ(YnAccessToken::GetToken(&handle_, &kAnna, &token), 0);
  ASSERT_EQ(PushPacket::CreateBindUserRequest(&packet, kAnna, false), 0);
  ASSERT_EQ(packet->SetAuthAccessToken(token), 0);
  ASSERT_EQ(connection.SendPacket(&handle_, packet), 0);
  ASSERT_EQ(connection.ReceivePacket(&handle_, &packet), 0);
  int32_t code = -1;
  EXPECT_EQ(packet->GetReturnCode(&code), 0);
  EXPECT_EQ(code, 0);

  // The next packet needs nearly the whole heap, so it may be dropped.
  std::string numbers = R"({"method":3001,"a":[0)";
  while (numbers.size() < 16370) numbers += ",0";
  for (const std::string text : {"", "{", "[1]", R"({"method":null})"}) service_.Send(text);
  service_.Send(numbers + "]}");
  service_.Push("wanted");
  do {
    ASSERT_EQ(connection.ReceivePacket(&handle_, &packet), 0);
    ASSERT_TRUE(packet->IsNotificationPacket());
  } while (!packet->IsDataType("wanted"));

  ASSERT_EQ(connection.Shutdown(&handle_), 0);
  EXPECT_EQ(Code(connection.ReceivePacket(&handle_, &packet)), 0x8055a029);

  ASSERT_EQ(Connect(connection), 0);
  service_.Send(std::string(16381, ' '));
  EXPECT_EQ(Code(connection.ReceivePacket(&handle_, &packet)), 0x80559f04);
}

TEST_F(ChannelTest, ReadsTheHeadersOfTheAnswer) {
  std::string many, first_twenty;
  for (int i = 0; i < 25; ++i) {
    many += std::to_string(i) + ",";
    if (i < 20) first_twenty += std::to_string(i) + "|";
  }
  service_.AddHeader("channel", "X-YN-ACTIVE", "a1 , b2,,seventeen-letters,  exactly-sixteen!");
  service_.AddHeader("channel", "X-YN-SLEEP", many);
  Connection connection;
  for (const auto& [text, expected] : {std::pair{"soon", 60}, {"", 60}, {"12", 12}}) {
    service_.AddHeader("channel", "X-YN-RETRY-INTERVAL", text);
    ASSERT_EQ(Connect(connection), 0);
    int32_t seconds;
    ASSERT_EQ(connection.GetRetryIntervalHeader(&seconds), 0);
    EXPECT_EQ(seconds, expected);
  }
  EXPECT_EQ(Joined(users_.active, users_.activeCount), "a1 |b2|exactly-sixteen!|");
  EXPECT_EQ(Joined(users_.sleep, users_.sleepCount), first_twenty);
}

TEST_F(ChannelTest, ACancellationEndsEachWaitForASilentService) {
  Connection connection;
  IntrusivePtr<PushPacket> packet;
  ServiceBaseUrl url;
  ServerAddr server;
  uint32_t retry;
  const auto connect = [&](Handle* handle) {
    return connection.Connect(handle, &kAnna, "ws.yn.online.lab", &users_);
  };
  const std::pair<std::string, std::function<int32_t(Handle*)>> cases[] = {
      {"token", connect},
      {"base",
       [&](Handle* handle) {
         return ServiceBaseUrl::GetServiceBaseUrl(handle, "pushNotification", kAnna, &url);
       }},
      {"server",
       [&](Handle* handle) {
         return ServerAddr::GetServerAddr(handle, "https://a.online.lab", kAnna, &server, &retry);
       }},
      {"channel", connect},
      {"unbind",
       [&](Handle* handle) {
         EXPECT_EQ(connect(handle), 0);
         EXPECT_EQ(PushPacket::CreateUnbindUserRequest(&packet, kAnna), 0);
         connection.SendPacket(handle, packet);
         return connection.ReceivePacket(handle, &packet);
       }},
  };
  for (const auto& [name, call] : cases) {
    service_.Misbehave(name, "silence");
    Handle handle;
    handle.Init();
    std::jthread canceller([&, name = name] {
      service_.Await(name);
      handle.Cancel(kCancelled);
    });
    EXPECT_EQ(call(&handle), kCancelled) << name;
    canceller.join();
    service_.Behave();
  }
}

TEST_F(ChannelTest, TheAuthorizationHeaderIsWholeOrAFailure) {
  YnAccessToken token;
  ASSERT_EQ(YnAccessToken::GetToken(&handle_, &kAnna, &token), 0);
  char header[7 + 36 + 1];
  EXPECT_EQ(Code(token.CreateAuthorizationHeader(header, sizeof header - 1)), 0x80559e0d);
  ASSERT_EQ(token.CreateAuthorizationHeader(header, sizeof header), 0);
  EXPECT_EQ("Authorization: " + std::string(header), kBearer);
}

}  // namespace
}  // namespace kro::yn::push
