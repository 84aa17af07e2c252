/*
 * Runs whole requests against scripted responses and checks which credentials the client sends, to
 * whom and in which attempt. Run takes the responses in order, and a request after the last of
 * them gets a 200. Sent then gives the value of one header field for each request, with an empty
 * text where the field is missing, and Asked gives what was requested. Credentials come from the
 * URL, from the cache of the context or from the callback that GiveCredentials sets, whose
 * numbered user names tell which question they answer.
 */
#include "http/auth/digest_check.h"
#include "http/client/many_hosts_fixture.h"

namespace {

const std::string kOfUrl = "Basic dTpw";  // "u:p"
// The callback of GiveCredentials leaves the password empty, so nothing follows the colon.
const std::string kFirst = "Basic MTo=";  // "1:"
const std::string kSecond = "Basic Mjo=";

std::string Server(const std::string& challenge = "Basic realm=\"r\"") {
  return Response(401, "who?", "WWW-Authenticate: " + challenge + "\r\n");
}
std::string Proxy(const std::string& challenge = "Basic realm=\"p\"") {
  return Response(407, "who?", "Proxy-Authenticate: " + challenge + "\r\n");
}

class AuthTest : public ManyHostsTest {
 protected:
  // Lets the callback answer with the user names "1", "2" and so on. It stores "type realm" in
  // `questions_`.
  void GiveCredentials() {
    const auto give = [](int32_t, KroHttpAuthType type, const char* realm, char* username, char*,
                         int32_t, uint8_t**, uint32_t*, int32_t* save, void* self) {
      // The lambda can't capture anything, because it is passed as a plain function pointer, so
      // the test object comes in as the last argument.
      Texts& questions = static_cast<AuthTest*>(self)->questions_;
      questions.push_back(std::to_string(type) + " " + realm);
      // The question is already stored, so the first user name is 1.
      snprintf(username, KRO_HTTP_CREDENTIAL_SIZE, "%zu", questions.size());
      *save = 1;
      // The realm named unknown is the case of a user who gives no answer. Its question is
      // recorded all the same.
      return std::string_view(realm) == "unknown" ? -1 : 0;
    };
    kroHttpSetAuthInfoCallback(template_, give, this);
  }

  Texts questions_;
};

TEST_F(AuthTest, ThoseOfAUrlAreTriedOnceAndKeptIfTheyWork) {
  // The first request goes out bare, and the 401 is answered once with the credentials of the URL.
  // The second 401 ends the attempts and is delivered.
  EXPECT_EQ(Run("http://u:p@a.test/dir/page", {Server(), Server()}), 401u);
  EXPECT_EQ(Sent("Authorization"), (Texts{"", kOfUrl}));
  // Starts bare again, because the credentials that failed before were not kept.
  EXPECT_EQ(Run("http://u:p@a.test/dir/page", {Server()}), 200u);
  EXPECT_EQ(Sent("Authorization"), (Texts{"", kOfUrl}));
  // Now they are known to work for /dir/, so a path below it gets them without a challenge, while
  // /outside does not.
  Run("http://a.test/dir/deeper/", {Redirect(302, "/outside")});
  EXPECT_EQ(Sent("Authorization"), (Texts{kOfUrl, ""}));
}

TEST_F(AuthTest, NoneFollowARedirectToAnotherHostPortOrScheme) {
  AllowTls();
  for (const std::string target : {"http://b.test/", "http://a.test:81/", "https://a.test:80/"}) {
    SCOPED_TRACE(target);
    Texts responses = {Redirect(302, target), Server()};
    // A request by https is preceded by a CONNECT to the proxy, which takes a response of its own.
    // The sequence is then 302, 200, 401.
    if (target.starts_with("https")) responses.insert(responses.begin() + 1, Response(200));
    // The round before left working credentials in the cache, and with them the first request
    // would not go out bare.
    kroHttpAuthCacheFlush(context_);
    EXPECT_EQ(Run("http://u:p@a.test/", responses), 401u);
    EXPECT_EQ(Sent("Authorization"), Texts(responses.size(), ""));

    // Puts the credentials into the cache. The run after it sends them to a.test at once, and
    // still not to the target.
    ASSERT_EQ(Run("http://u:p@a.test/", {Server()}), 200u);
    EXPECT_EQ(Run("http://u:p@a.test/", responses), 401u);
    Texts only_the_first(responses.size(), "");
    only_the_first[0] = kOfUrl;
    EXPECT_EQ(Sent("Authorization"), only_the_first);
  }
}

TEST_F(AuthTest, ThoseGivenAfterARedirectBelongToItsTarget) {
  GiveCredentials();
  EXPECT_EQ(Run("http://u:p@a.test/", {Redirect(302, "http://b.test/"), Server()}), 200u);
  // Nothing is challenged in this run: b.test gets the remembered answer at once, and a.test gets
  // none.
  Run("http://a.test/", {Redirect(302, "http://b.test/")});
  EXPECT_EQ(Sent("Authorization"), (Texts{"", kFirst}));
}

TEST_F(AuthTest, DigestExampleOfRfc2617) {
  const auto give = [](int32_t, KroHttpAuthType, const char*, char* username, char* password,
                       int32_t, uint8_t**, uint32_t*, int32_t*, void*) {
    strcpy(username, "Mufasa");
    strcpy(password, "Circle Of Life");
    return 0;
  };
  kroHttpSetAuthInfoCallback(template_, give, nullptr);
  const std::string nonce = "dcd98b7102dd2f0e8b11d0f600bfb0c093";
  // The field is folded: a line that starts with a space continues the one before.
  const std::string challenge =
      "Digest\r\n  realm=\"testrealm@host.com\",\r\n  qop=\"auth,auth-int\",\r\n  nonce=\"" +
      nonce + "\",\r\n  opaque=\"5ccc069c403ebaf9f0171e9517f40e41\"";
  // The first request sends the credentials when it is asked, the second one without being asked.
  for (const Texts& responses : {Texts{Server(challenge)}, Texts{}}) {
    EXPECT_EQ(Run("http://host.com/dir/index.html", responses), 200u);
    const std::string value = Sent("Authorization").back();
    // The two constants are the digests of the RFC's credentials and of GET:/dir/index.html, so
    // just the cnonce has to be read from the value.
    EXPECT_EQ(DigestItem(value, "response"), Md5("939e7578ed9e3c518a452acee763bce9:" + nonce +
                                                 ":00000001:" + DigestItem(value, "cnonce") +
                                                 ":auth:39aff3a2bab6126f332b942af96d3366"));
  }
}

TEST_F(AuthTest, StaleOnesAreRenewedAndWrongOnesAskedForAgain) {
  GiveCredentials();
  // The first challenge asks the callback and gets user 1. The stale one is answered with the same
  // user and nonce b, without a question. The third is not stale, so user 1 counts as wrong and
  // the callback is asked again.
  EXPECT_EQ(Run("http://a.test/",
                {Server("Digest realm=r, nonce=a"), Server("Digest realm=r, nonce=b, stale=true"),
                 Server("Digest realm=r, nonce=c")}),
            200u);
  std::string tried;
  for (const std::string& value : Sent("Authorization")) {
    if (!value.empty()) tried += DigestItem(value, "username") + DigestItem(value, "nonce");
  }
  EXPECT_EQ(tried, "1a1b2c");
  EXPECT_EQ(questions_, (Texts{"1 r", "1 r"}));
}

TEST_F(AuthTest, ARealmInsideAnotherGetsItsOwn) {
  GiveCredentials();
  EXPECT_EQ(Run("http://a.test/", {Server()}), 200u);
  // The first run saved user 1 for the whole host, so this one starts with that. The other realm
  // then leads to a new question.
  EXPECT_EQ(Run("http://a.test/inner/", {Server("Basic realm=inner")}), 200u);
  EXPECT_EQ(Sent("Authorization"), (Texts{kFirst, kSecond}));
}

TEST_F(AuthTest, NobodyChallengesForEver) {
  GiveCredentials();
  Texts in_turn;
  for (int i = 0; i < 10; i++) in_turn.insert(in_turn.end(), {Proxy(), Server()});
  const Texts stale(20, Proxy("Digest realm=p, nonce=n, stale=true"));
  for (const Texts& responses : {stale, in_turn}) {
    EXPECT_EQ(Run("http://a.test/", responses), 407u);
    // One request and six more attempts. In the alternating list the seventh response, at index 6,
    // is the proxy's, so both lists end with 407.
    EXPECT_EQ(Asked().size(), 7u);
  }
  // Without a tunnel there is no response of the server to deliver, so the send itself fails.
  EXPECT_EQ(Run("https://a.test/", stale), 0x80431075);
  EXPECT_EQ(Asked(), Texts(7, "CONNECT a.test:443"));
}

TEST_F(AuthTest, ProxyAndServerEachGetTheirsAndTheCallersCookieStays) {
  GiveCredentials();
  const int32_t request = New("http://u:p@a.test/", KRO_HTTP_METHOD_PUT, 2);
  kroHttpAddRequestHeader(request, "Cookie", "own", KRO_HTTP_HEADER_ADD);
  // The four requests go out bare, with the proxy's credentials, with those of the proxy and the
  // server, and then to b.test with the proxy's alone. The caller's cookie is dropped at the
  // change of host too, while 307 keeps the method and the body.
  EXPECT_EQ(Run(request, {Proxy(), Server(), Redirect(307, "http://b.test/")}, "ab"), 200u);
  EXPECT_EQ(Sent("Proxy-Authorization"), (Texts{"", kFirst, kFirst, kFirst}));
  EXPECT_EQ(Sent("Authorization"), (Texts{"", "", kOfUrl, ""}));
  EXPECT_EQ(Sent("Cookie"), (Texts{"own", "own", "own", ""}));
  EXPECT_THAT(Asked(), testing::Each(testing::EndsWith("/ ab")));
  // The server's credentials came from the URL, so just the proxy led to a question.
  EXPECT_EQ(questions_, Texts{"2 p"});
}

TEST_F(AuthTest, ATunnelIsSignedAsConnectAndNoServerSpeaksForTheProxy) {
  AllowTls();
  GiveCredentials();
  EXPECT_EQ(Run("https://a.test/x", {Proxy("Digest realm=p, nonce=n"), Response(200), Proxy()}),
            407u);
  const Texts values = Sent("Proxy-Authorization");
  ASSERT_EQ(values.size(), 3u);
  // The password is empty and the challenge has no qop, so this is the short form: MD5 of the
  // first digest, the nonce and the second digest. What is signed is the CONNECT with host and
  // port, not the GET of /x.
  EXPECT_EQ(DigestItem(values[1], "response"),
            Md5(Md5("1:p:") + ":n:" + Md5("CONNECT:a.test:443")));
  // This request went through the tunnel, and the 407 that it got came from the server, so it is
  // delivered.
  EXPECT_EQ(values[2], "");

  // A server that sends a 407 gets no credentials, even if it has the port of the proxy.
  kroHttpSetProxy(template_, 0, 1, "", 0);
  EXPECT_EQ(Run(proxy_url(), {Proxy()}), 407u);
  EXPECT_EQ(Sent("Proxy-Authorization"), Texts{""});
  EXPECT_EQ(Sent("Authorization"), Texts{""});
  EXPECT_EQ(questions_, Texts{"3 p"});
}

TEST_F(AuthTest, ThoseOfAProxyGoWhenTheProxyDoes) {
  GiveCredentials();
  // A permanent redirect is remembered by the client, which makes it ask the callback below before
  // it contacts the server.
  Run(proxy_url(), {Redirect(301, "/moved")});
  // The callback is asked about a remembered redirect before each attempt. At that moment no
  // request has the connection, so its proxy can be changed.
  struct Attempts {
    int32_t connection;
    int count = 0;
  } attempts{Connect(proxy_url())};
  const auto refuse = [](int32_t, int32_t, int32_t*, const char*, void* argument) {
    auto& [connection, count] = *static_cast<Attempts*>(argument);
    // The second attempt is the one that would carry the answer to the proxy's 407. The proxy is
    // removed just before it.
    if (++count == 2) kroHttpSetProxy(connection, 0, 1, "", 0);
    return -1;
  };
  const int32_t request = NewGet(attempts.connection);
  kroHttpSetRedirectCallback(request, refuse, &attempts);
  EXPECT_EQ(Run(request, {Proxy()}), 200u);
  // The first request names the whole URL, as a proxy needs it, and the second just the path, as
  // it goes straight to the server.
  EXPECT_EQ(Asked(), (Texts{"GET " + proxy_url(), "GET /"}));
  EXPECT_EQ(Sent("Proxy-Authorization"), (Texts{"", ""}));
}

TEST_F(AuthTest, WhatIsNotAnsweredIsDelivered) {
  GiveCredentials();
  // No challenge, an empty one, an unknown scheme, a realm for which the callback gives nothing,
  // and a nonce with a line end, which can't be put into a header line.
  for (const std::string& response :
       {Response(401), Server(""), Server("Negotiate"), Server("Basic realm=unknown"),
        Server("Digest realm=r, nonce=\"a\r\n b\"")}) {
    EXPECT_EQ(Run("http://a.test/", {response}), 401u) << response;
  }

  const int32_t in_pieces = New("http://u:p@a.test/", KRO_HTTP_METHOD_PUT, 4);
  EXPECT_EQ(Send(in_pieces, "ab"), 0u);
  // The body came in two calls, so the client can't send it again by itself, and the 401 goes to
  // the caller.
  EXPECT_EQ(Run(in_pieces, {Server()}, "cd"), 401u);

  kroHttpSetAuthEnabled(template_, 0);
  // The result is the second response, so the proxy's 407 was still answered with the setting off.
  EXPECT_EQ(Run("http://u:p@a.test/", {Proxy(), Server()}), 401u);
}

TEST_F(AuthTest, WhatTheCacheHasNoRoomForIsStillSent) {
  const std::string url = "http://" + std::string(256, 'u') + ":p@a.test/";
  EXPECT_EQ(Run(url, {Server()}), 200u);
  // The name, colon and password are 258 bytes, a multiple of 3, so the text ends without padding.
  EXPECT_THAT(Sent("Authorization").back(), testing::EndsWith("dXV1dTpw"));
  // With room for no entries the credentials serve the current request and are then forgotten, as
  // the last run shows.
  ASSERT_EQ(kroHttpAuthCacheSetEntryMax(context_, 0), 0);
  EXPECT_EQ(Run("http://u:p@a.test/", {Server()}), 200u);
  EXPECT_EQ(Sent("Authorization"), (Texts{"", kOfUrl}));
  Run("http://a.test/");
  EXPECT_EQ(Sent("Authorization"), Texts{""});
}

TEST_F(AuthTest, SavedOnesComeBackWithoutAQuestion) {
  GiveCredentials();
  EXPECT_EQ(Run("http://a.test/", {Proxy(), Server()}), 200u);
  char data[2000];
  uint32_t size = 0;
  ASSERT_EQ(kroHttpAuthCacheExport(context_, data, sizeof data, &size), 0);
  // Without the flush the next run could find the credentials even if the import did nothing.
  ASSERT_EQ(kroHttpAuthCacheFlush(context_), 0);
  ASSERT_EQ(kroHttpAuthCacheImport(context_, data, size), 0);
  // Imported credentials wait for a challenge, so the first request is bare. A new question would
  // have given the user name 3 instead of 1 or 2.
  EXPECT_EQ(Run("http://a.test/", {Proxy(), Server()}), 200u);
  EXPECT_EQ(Sent("Proxy-Authorization"), (Texts{"", kFirst, kFirst}));
  EXPECT_EQ(Sent("Authorization"), (Texts{"", "", kSecond}));
}

}  // namespace
