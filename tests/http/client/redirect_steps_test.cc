#include <optional>

#include "http/client/many_hosts_fixture.h"

namespace {

using namespace std::string_literals;

class RedirectTest : public ManyHostsTest {
 protected:
  // Sets a callback that stores "status location" in `hops_`, and returns `verdict_`.
  void Watch() {
    const auto note = [](int32_t, int32_t status, int32_t* method, const char* location,
                         void* self) {
      auto& test = *static_cast<RedirectTest*>(self);
      test.hops_.push_back(std::to_string(status) + " " + location);
      *method = test.new_method_.value_or(*method);
      return test.verdict_;
    };
    kroHttpSetRedirectCallback(template_, note, this);
  }

  Texts hops_;
  std::optional<int32_t> new_method_;
  int32_t verdict_ = 0;
};

TEST_F(RedirectTest, TheStatusDecidesOnMethodAndBody) {
  const std::pair<int, std::string> kCases[] = {{300, "POST http://a.test/b?c hello"},
                                                {302, "POST http://a.test/b?c hello"},
                                                {303, "GET http://a.test/b?c"},
                                                {307, "POST http://a.test/b?c hello"},
                                                {305, ""},
                                                {308, ""}};
  for (const auto& [status, second] : kCases) {
    Texts expected = {"POST http://a.test/a?old hello"};
    if (!second.empty()) expected.push_back(second);
    const int32_t request = New("http://a.test/a?old", KRO_HTTP_METHOD_POST, 5);
    EXPECT_EQ(Run(request, {Redirect(status, "b?c \t")}, "hello"), second.empty() ? status : 200u);
    EXPECT_EQ(Asked(), expected);
  }
  EXPECT_EQ(
      Run(New("http://a.test/", KRO_HTTP_METHOD_HEAD), {Response(303, "", "Location: b\r\n")}),
      200u);
  EXPECT_EQ(Asked(), (Texts{"HEAD http://a.test/", "HEAD http://a.test/b"}));

  kroHttpSetAutoRedirect(template_, 0);
  EXPECT_EQ(Run("http://a.test/", {Redirect(302, "b")}), 302u);
}

TEST_F(RedirectTest, ABodyInPiecesIsNotSentAgain) {
  for (const int status : {307, 303}) {
    const int32_t request = New("http://a.test/", KRO_HTTP_METHOD_PUT, 4);
    EXPECT_EQ(Send(request, "ab"), 0u);
    EXPECT_EQ(Run(request, {Redirect(status, "b")}, "cd"), status == 307 ? 307u : 200u);
    EXPECT_EQ(Asked().back(), status == 307 ? "PUT http://a.test/ abcd" : "GET http://a.test/b");
  }
}

TEST_F(RedirectTest, ALocationThatIsNoneFailsTheRequest) {
  const std::pair<std::string, uint32_t> kCases[] = {
      {Response(302), 0x80431064},
      {Redirect(302, "", "Next: /line\r\n"), 0x80431064},
      {Redirect(302, "/a\r\n Injected: 1"), 0x80431064},
      {Redirect(302, "/a\rb"), 0x80431064},
      {Redirect(302, "/a\0b"s), 0x80431064},
      {Redirect(302, "http://b.test/?\x7f"), 0x80431064},
      {Redirect(302, "ftp://b.test/"), 0x80431061},
      {Redirect(302, "http://b.test:x/"), 0x80433060}};
  for (const auto& [response, failure] : kCases) {
    EXPECT_EQ(Run("http://a.test/", {response}), failure) << response;
    EXPECT_EQ(Asked().size(), 1u);
  }
}

TEST_F(RedirectTest, ABlankDoesNotSplitTheFirstLine) {
  EXPECT_EQ(Run("http://a.test/", {Redirect(302, "//b.test/a HTTP/1.0?b c# d")}), 200u);
  EXPECT_EQ(Asked().back(), "GET http://b.test/a%20HTTP/1.0?b%20c#%20d");
}

TEST_F(RedirectTest, TheCallersSecretsStayWithTheirServer) {
  AllowTls();
  kroHttpSetAuthEnabled(template_, 0);
  for (const char* name : {"Authorization", "Authorization", "Cookie", "Cookie"}) {
    kroHttpAddRequestHeader(template_, name, "secret", KRO_HTTP_HEADER_ADD);
  }
  const std::pair<std::string, std::string> kTargets[] = {{"http://b.test/", "b.test"},
                                                          {"http://a.test:81/", "a.test:81"},
                                                          {"https://a.test:80/", "a.test:80"}};
  for (const auto& [target, host] : kTargets) {
    kroHttpRedirectCacheFlush(context_);
    for (const Texts& responses : {Texts{Redirect(301, target)}, Texts{/* remembered */}}) {
      EXPECT_EQ(Run("http://a.test/", responses), 200u);
      EXPECT_EQ(Sent("Host").back(), host);
      EXPECT_EQ(Sent("Authorization").back(), "") << target;
      EXPECT_EQ(Sent("Cookie").back(), "") << target;
    }
  }
  const int connections_before = connections();
  EXPECT_EQ(Run("http://a.test/x",
                {Redirect(302, "http://A.test:80/y", "Proxy-Connection: Keep-Alive\r\n")}),
            200u);
  EXPECT_EQ(Sent("Authorization"), (Texts{"secret", "secret"}));
  EXPECT_EQ(connections(), connections_before + 1);
}

TEST_F(RedirectTest, APostThatLeavesTlsBecomesAGet) {
  AllowTls();
  const int32_t request = New("https://a.test/", KRO_HTTP_METHOD_POST);
  EXPECT_EQ(Run(request, {Response(200), Redirect(302, "http://a.test/")}), 200u);
  EXPECT_EQ(Asked(), (Texts{"CONNECT a.test:443", "POST /", "GET http://a.test/"}));
}

TEST_F(RedirectTest, RememberedHopsCountAndAreShownToTheCaller) {
  EXPECT_EQ(Run("http://a.test/", {Redirect(301, "/b"), Redirect(301, "//c.test/c")}), 200u);
  Watch();
  EXPECT_EQ(Run("http://a.test/", Texts(7, Redirect(302, "/again"))), 302u);
  EXPECT_EQ(Asked().front(), "GET http://c.test/c");
  EXPECT_EQ(hops_, (Texts{"301 http://a.test/b", "301 http://c.test/c", "302 /again", "302 /again",
                          "302 /again", "302 /again"}));

  EXPECT_EQ(Run(New("http://a.test/", KRO_HTTP_METHOD_DELETE)), 200u);
  EXPECT_EQ(Asked(), Texts{"DELETE http://a.test/"});
  const int32_t unmoved = New("http://a.test/");
  kroHttpSetAutoRedirect(unmoved, 0);
  Run(unmoved);
  EXPECT_EQ(Asked(), Texts{"GET http://a.test/"});
  verdict_ = -1;
  Run("http://a.test/");
  EXPECT_EQ(Asked(), Texts{"GET http://a.test/"});
}

TEST_F(RedirectTest, ARememberedCircleEnds) {
  const Texts circle = {Redirect(301, "/b"), Redirect(301, "/a"), Redirect(301, "/b")};
  EXPECT_EQ(Run("http://a.test/a", circle), 301u);
  EXPECT_EQ(Asked().size(), 3u);
}

TEST_F(RedirectTest, TheCallbackChangesTheMethodOrRefuses) {
  Watch();
  new_method_ = KRO_HTTP_METHOD_HEAD;
  EXPECT_EQ(Run("http://a.test/", {Redirect(302, "b", "Proxy-Connection: Keep-Alive\r\n")}), 200u);
  EXPECT_EQ(Asked(), (Texts{"GET http://a.test/", "HEAD http://a.test/b"}));
  for (const int32_t method : {-1, 7, 8, 9}) {
    new_method_ = method;
    EXPECT_EQ(Run("http://a.test/", {Redirect(302, "b")}), 0x8043106b);
  }
  verdict_ = -1;
  EXPECT_EQ(Run("http://a.test/", {Redirect(302, "app://signed-in")}), 302u);
  EXPECT_EQ(hops_.back(), "302 app://signed-in");
}

}  // namespace
