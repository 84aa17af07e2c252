#include <set>

#include "abstract_storage/oauth/oauth10a.h"
#include "abstract_storage/web_fixture.h"
#include "support/device_settings.h"
#include "system/regmgr/regmgr.h"

namespace AbstractStorage {
namespace {

constexpr char kStatus[] = "Hello Ladies + Gentlemen, a signed OAuth request!";

class TwitterTest : public WebTest {
 protected:
  // Checks the signature with another implementation. `form` is the part of the body that is
  // signed.
  bool IsSignedRight(const WebRequest& request, const std::string& form) const {
    return Python(R"(
from oauthlib.common import Request
from oauthlib.oauth1.rfc5849 import signature
url, header, form = input(), input(), input()
request = Request(url, "POST")
every = signature.collect_parameters(body=form, headers={"Authorization": header},
                                     exclude_oauth_signature=False)
request.signature = dict(every)["oauth_signature"]
request.params = [each for each in every if each[0] != "oauth_signature"]
print(signature.verify_hmac_sha1(request, "a+b/c", "d=&e"))
)",
                  "https://" + services_.Host() + request.Target().substr(5) + "\n" +
                      request.Header("Authorization") + "\n" + form + "\n") == "True\n";
  }
};

TEST_F(TwitterTest, AStatusAloneIsASignedForm) {
  services_.Answer(200, "{}");
  ASSERT_EQ(Upload(*NewUpload("twitter:", {{"filesize", 0}, {"description", kStatus}}), ""), 0);
  const WebRequest request = LastRequest();
  EXPECT_EQ(request.Target(), "POST /1.1/statuses/update.json");
  EXPECT_EQ(request.body, "status=Hello+Ladies+%2B+Gentlemen%2C+a+signed+OAuth+request%21");
  EXPECT_EQ(request.Header("Accept"), "*/*");
  EXPECT_EQ(request.Header("Content-Type"), "application/x-www-form-urlencoded");
  EXPECT_TRUE(IsSignedRight(request, request.body));
}

TEST_F(TwitterTest, APostWithMediaHasTwoPartsThatAreNotSigned) {
  const auto post = NewUpload("twitter:");
  services_.Answer(200, R"({"id_str":"123", "created_at":"today",
                            "entities":{"media":[{"media_url":"u"}]}})");
  ASSERT_EQ(Upload(*post), 0);
  EXPECT_EQ(post->GetPathName(), "twitter:/me/123");
  EXPECT_EQ(Described(*post), "description=hi create_time=today content_url=u ");

  const WebRequest request = LastRequest();
  EXPECT_EQ(request.Target(), "POST /1.1/statuses/update_with_media.json");
  EXPECT_EQ(request.Header("Content-Length"), "281");
  EXPECT_EQ(request.Header("Accept"), "");
  EXPECT_EQ(Sha256(request.body),
            "b6a6030bc5f8c2b1b33d58614482e7809eda1a764307e014359615bba1319d77");
  EXPECT_EQ(Python("import email, sys\n"
                   "parts = email.message_from_binary_file(sys.stdin.buffer).get_payload()\n"
                   "print([part.get_payload() for part in parts])",
                   request.head.substr(request.head.find('\n') + 1) + request.body),
            "['hi', '0123456789']\n");
  EXPECT_TRUE(IsSignedRight(request, ""));
}

TEST_F(TwitterTest, ARefusedPostIsPrintedAndCanBeSentAgain) {
  const auto post = NewUpload("twitter:", {{"filename", "a\"b"}});
  services_.Answer(403, "too often");
  int32_t result = 0;
  EXPECT_THAT(CapturedOutput([&] { result = Upload(*post); }),
              HasSubstr("Close:122 Finish Fail[0][403]\n-----> [\ntoo often\n]\n"));
  EXPECT_EQ(Code(result), 0x809e0202);
  services_.Answer(200, "<html>");
  EXPECT_EQ(Code(Upload(*post)), 0x80848101);
  services_.AnswerAndClose("HTTP/1.1 200 X\r\nContent-Length: 9\r\n\r\n{");
  EXPECT_EQ(Upload(*post), 0);
  EXPECT_THAT(LastRequest().body, HasSubstr("filename=\"a%22b\"\r\n"));
  EXPECT_NE(LastRequest().Header("Authorization"), services_.requests()[0].Header("Authorization"));
}

TEST_F(TwitterTest, TheOneFolderHasOneSpelling) {
  std::shared_ptr<Item> item;
  for (const char* path : {"twitter:/me/", "twitter:/Me", "twitter:", "xtwitter:/me"}) {
    EXPECT_EQ(Code(StorageOf(path)->GetItem(path, item)), 0x809e0004) << path;
  }
}

TEST(OAuth, SignsAKnownRequest) {
  const TestDevice device;
  OAuth10A signer;
  signer.Init("ck", "kd94hf93k423kf44", "tok", "pfkkdhi9sl3r4s00");
  signer.ResetAuthorizeParams("1318622958", "kYjzVBB8Y0ZFabxSWbWovY3uYSQ2");
  const char* const url = "https://api.example.net/1.1/statuses/update.json";
  EXPECT_EQ(signer.GetAuthorizeHeader("POST", url, {{"status", kStatus}}),
            R"(OAuth oauth_consumer_key="ck", oauth_nonce="kYjzVBB8Y0ZFabxSWbWovY3uYSQ2", )"
            R"(oauth_signature_method="HMAC-SHA1", oauth_timestamp="1318622958", )"
            R"(oauth_token="tok", oauth_version="1.0", )"
            R"(oauth_signature="uMzxRXtNdRLNenNDcuOVealMhp4%3D")");
  signer.Init("ck", "s", "", "");
  EXPECT_THAT(signer.GetAuthorizeHeader("POST", url, {}), testing::Not(HasSubstr("oauth_token")));
}

TEST(OAuth, TimeIsTheNetworksAlsoInALeapYearOrElseTheUsers) {
  const TestDevice device;
  const int64_t start = time(nullptr);
  const auto since = [](int64_t moment) { return std::stoll(OAuth10A::GetTimestamp()) - moment; };
  EXPECT_NEAR(since(start), 0, 60);
  constexpr int64_t kJune2028 = 1843473600;
  WriteSettings(device, "NetworkTimeOffset = " + std::to_string(kJune2028 - start) + "\n");
  kroRegMgrModuleStart();
  EXPECT_NEAR(since(kJune2028), 0, 60);
}

TEST(OAuth, NoncesDifferAndKeepTheirForm) {
  std::set<std::string> nonces;
  std::set<size_t> lengths;
  for (int i = 0; i < 1000; ++i) {
    const std::string nonce = *nonces.insert(OAuth10A::GetNonce()).first;
    lengths.insert(nonce.size());
    EXPECT_TRUE(std::ranges::all_of(nonce, [](char c) { return isalnum(c) || c == '_'; })) << nonce;
  }
  EXPECT_EQ(nonces.size(), 1000u);
  EXPECT_EQ(*lengths.begin(), 15u);
  EXPECT_EQ(*lengths.rbegin(), 30u);
}

}  // namespace
}  // namespace AbstractStorage
