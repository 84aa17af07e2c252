#include "http/servers/web_fixture.h"

namespace {

using testing::ElementsAre;

constexpr size_t kBodyField = 3;

class NginxRedirectTest : public WebFixture {
 protected:
  Answer Post(const std::string& target) {
    return Request(connection_, target, KRO_HTTP_METHOD_POST, 5).Finish("hello");
  }

  const int32_t connection_ = client_.Connection(kPlain);
};

TEST_F(NginxRedirectTest, TheStatusDecidesWhatIsSentAgain) {
  EXPECT_EQ(Get(connection_, "/302?/ok"), Ok("ok"));
  EXPECT_EQ(Post("/303?/logged"), Ok("ok"));
  EXPECT_EQ(Post("/307?/logged"), Ok("ok"));
  EXPECT_THAT(Get(connection_, "/308?/ok"), HasStatus(308));
  ASSERT_THAT(nginx_.Log(7), ElementsAre("GET /302?/ok 302", "GET /ok 200", "POST /303?/logged 303",
                                         "GET /logged 200", "POST /307?/logged 307",
                                         "POST /logged 200", "GET /308?/ok 308"));
  EXPECT_EQ(nginx_.Log(7, kBodyField)[3], "-");
  EXPECT_EQ(nginx_.Log(7, kBodyField)[5], "hello");
}

TEST_F(NginxRedirectTest, LeadsFromPlainToTls) {
  EXPECT_EQ(Get(connection_, std::string("/302?") + kTls + "/ok"), Ok("ok"));
}

TEST_F(NginxRedirectTest, TheSeventhOfAChainIsDelivered) {
  EXPECT_THAT(Get(connection_, "/endless"), HasStatus(302));
  EXPECT_EQ(nginx_.Log(7).back(), "GET /endlessxxxxxx 302");
}

TEST_F(NginxRedirectTest, APermanentOneIsRemembered) {
  const std::string old = std::string("/301?") + kPlain + "/ok";
  EXPECT_EQ(Get(connection_, old), Ok("ok"));
  EXPECT_EQ(Get(connection_, old), Ok("ok"));
  EXPECT_THAT(nginx_.Log(3), ElementsAre("GET " + old + " 301", "GET /ok 200", "GET /ok 200"));
}

// From RFC 3986, section 5.4.
TEST_F(NginxRedirectTest, JoinsRelativeLocations) {
  const std::pair<const char*, std::string> kCases[] = {
      {"g", "/b/c/g"}, {"../g", "/b/g"}, {"g?y", "/b/c/g?y"}};
  size_t lines = 0;
  for (const auto& [location, target] : kCases) {
    const Request request(connection_, "/b/c/d;p?q");
    ASSERT_EQ(kroHttpAddRequestHeader(request.id, "X-Location", location, 0), 0);
    EXPECT_THAT(request.Finish(), HasStatus(404));
    EXPECT_EQ(nginx_.Log(lines += 2).back(), "GET " + target + " 404");
  }
}

}  // namespace
