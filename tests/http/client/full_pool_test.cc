// A context with little memory, which cookies and redirects can fill even though they are within
// their limits.
#include "http/client/client_fixture.h"

namespace {

class FullPoolTest : public ClientTest {
 protected:
  FullPoolTest() {
    kroHttpTerm(context_);
    context_ = kroHttpInit(net_pool_, ssl_context_, 0xc000);
    template_ = kroHttpCreateTemplate(context_, "abc", KRO_HTTP_VERSION_1_1, 0);
  }

  // Returns the body of the answer, or an empty text after a failure.
  std::string Get(const std::string& url) {
    const int32_t connection = Connect(url);
    const int32_t request =
        kroHttpCreateRequestWithURL(connection, KRO_HTTP_METHOD_GET, url.c_str(), 0);
    std::string body;
    if (Send(request) != 0 || Read(request, body) != 0) body.clear();
    kroHttpDeleteRequest(request);
    kroHttpDeleteConnection(connection);
    return body;
  }

  // Fills most of the pool through the server, and then asks for a body that needs a decoder.
  void ExpectRecoveryFrom(const std::string& kind) {
    for (int i = 0; i < 100 && BytesInUse(context_) < 65'000; i++) {
      ASSERT_EQ(Get(server_.Url("/" + kind + std::to_string(i) + "/" + Letters(1000))), "plain");
    }
    EXPECT_EQ(Get(server_.Url("/gzip")), "");
    EXPECT_EQ(Get(server_.Url("/gzip")), Letters(50'000));
  }

  static std::string Answer(const std::string& request) {
    if (request.starts_with("GET /gzip")) return Response(200, Gzip(Letters(50'000)), kGzipLine);
    if (request.starts_with("GET /redirect")) {
      return Response(301, "", "Location: /" + Letters(4000) + "\r\n");
    }
    return Response(200, "plain");
  }

  ScriptedServer server_{[](Peer& peer) {
    for (std::string request; !(request = peer.ReadRequest()).empty();) peer.Send(Answer(request));
  }};
};

TEST_F(FullPoolTest, EachRequestCarriesTheNewestCookiesHoweverManyThereWere) {
  int asked = 0;
  ScriptedServer server([&](Peer& peer) {
    for (std::string request; !(request = peer.ReadRequest()).empty();) {
      const std::string name = "n" + std::to_string(asked++);
      peer.Send(
          Response(200, request, "Set-Cookie: " + name + "=" + Letters(4000) + "; path=/\r\n"));
    }
  });
  for (int i = 0; i < 30; i++) {
    const std::string request = Get(server.Url());
    for (int newest = std::max(i - 3, 0); newest < i; newest++) {
      EXPECT_THAT(request, testing::HasSubstr("n" + std::to_string(newest) + "=")) << i;
    }
  }
  EXPECT_EQ(Get(server_.Url("/gzip")), Letters(50'000));
}

TEST_F(FullPoolTest, RedirectsCostOneRequestAndNoMore) { ExpectRecoveryFrom("redirect"); }

TEST_F(FullPoolTest, TheCallersOwnCookiesLeaveRoomForARequest) {
  for (int i = 0; i < 12; i++) {
    const std::string cookie = std::to_string(i) + "=" + Letters(4000);
    ASSERT_EQ(kroHttpAddCookie(context_, server_.Url().c_str(), cookie.c_str(), 0), 0);
  }
  EXPECT_EQ(Get(server_.Url()), "plain");
}

}  // namespace
