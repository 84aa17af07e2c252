// Which servers the client trusts, and which clients a server trusts.
#include "http/servers/web_fixture.h"

namespace {

using namespace std::chrono_literals;
using HttpsTest = WebFixture;

TEST_F(HttpsTest, JudgesTheServersCertificateByTheRequestsOptions) {
  Serve("a", "text");
  const std::string key = lab::ReadCredential(folder_ / "server").key;
  const auto make_authority = [](const char* name, const lab::Credential* issuer,
                                 const std::string& own_key = lab::MakeEllipticKey()) {
    return lab::MakeCertificate(
        {.name = name, .issuer = issuer, .is_authority = true, .key = own_key});
  };
  const lab::Credential unknown = make_authority("Unknown CA", nullptr);
  const lab::Credential upper = make_authority("Upper", &authority_);
  const lab::Credential lower = make_authority("Lower", &upper, "");

  const struct {
    const char* what;
    lab::CertificateOrder order;
    std::string chain = {};
    uint32_t option = 0;
    uint32_t result = 0;
    uint32_t faults = 0;
  } kCases[] = {
      {"good", {"localhost", &authority_}},
      {"intermediates", {"localhost", &lower}, lower.certificate + upper.certificate},
      {"wrong order", {"localhost", &lower}, upper.certificate + lower.certificate},
      {"other name", {"other", &authority_}, "", 0, 0x8095f00b, 0x04},
      {"unknown issuer", {"localhost", &unknown}, "", 0, 0x8095f00c, 0x20},
      {"both", {"other", &unknown}, "", 0, 0x8095f00b, 0x24},
      {"expired, unchecked", {.name = "localhost", .issuer = &authority_, .not_after = -1h}},
      {"expired",
       {.name = "localhost", .issuer = &authority_, .not_after = -1h},
       "",
       0x08,
       0x8095f00d,
       0x08},
      {"not yet valid",
       {.name = "localhost", .issuer = &authority_, .not_before = 1h},
       "",
       0x10,
       0x8095f00e,
       0x10},
      {"MD5",
       {.name = "localhost", .issuer = &lower, .digest = "MD5"},
       lower.certificate + upper.certificate,
       0,
       0x8095f00a,
       0x02},
  };
  for (const auto& test : kCases) {
    SCOPED_TRACE(test.what);
    lab::CertificateOrder order = test.order;
    order.key = key;
    lab::WriteCredential({lab::MakeCertificate(order).certificate + test.chain, key},
                         folder_ / "changing");

    const Request checked(client_.Connection("https://localhost:8445"), "/a");
    ASSERT_EQ(kroHttpsEnableOption(checked.id, test.option), 0);
    EXPECT_EQ(checked.Finish(), test.result == 0 ? Ok("text") : Failure(test.result));
    int32_t error = -1;
    uint32_t faults = 0;
    ASSERT_EQ(kroHttpsGetSslError(checked.id, &error, &faults), 0);
    EXPECT_EQ(error, test.result == 0 ? 0 : base::ErrorCode(0x8095f00a));
    EXPECT_EQ(faults, test.faults);

    const Request unchecked(client_.Connection("https://localhost:8445"), "/a");
    ASSERT_EQ(kroHttpsEnableOption(unchecked.id, test.option), 0);
    ASSERT_EQ(kroHttpsDisableOption(unchecked.id, 0x01), 0);
    EXPECT_EQ(unchecked.Finish(), Ok("text"));
  }
}

TEST_F(HttpsTest, TheCallbackHasTheLastWord) {
  const KroSslVerifyCallback judge = [](int32_t, uint32_t faults, const KroSslCert* const*, int32_t,
                                        void* verdict) {
    EXPECT_EQ(faults, KRO_SSL_FAULT_HOST_NAME);
    return *static_cast<int32_t*>(verdict);
  };
  int32_t verdict = -5;
  ASSERT_EQ(kroHttpsSetSslCallback(client_.settings, judge, &verdict), 0);
  const int32_t connection = client_.Connection("https://127.0.0.1:8443");
  EXPECT_EQ(Get(connection, "/ok"), Answer{-5});
  verdict = 0;
  EXPECT_EQ(Get(connection, "/ok"), Ok("ok"));
}

TEST_F(HttpsTest, ShowsTheClientsCertificate) {
  Serve("a", "text");
  EXPECT_THAT(Get(client_.Connection("https://localhost:8444"), "/a"), HasStatus(400));
  ASSERT_EQ(client_.Identify(lab::MakeCertificate({.name = "console", .issuer = &authority_})), 0);
  EXPECT_EQ(Get(client_.Connection("https://localhost:8444"), "/a"), Ok("text"));
}

}  // namespace
