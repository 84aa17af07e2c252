#include "ssl/second_verifier.h"

#include "ssl_fixture.h"

namespace {

using namespace std::chrono_literals;
using lab::Credential;

TEST(SecondVerifier, MatchesHostNames) {
  const std::tuple<const char*, const char*, bool> cases[] = {
      {"a.test.", "A.TEST", true},        {"a.test", "a.tes", false},
      {"*.b.test", "X.B.TEST.", true},    {"*.b.test", "y.x.b.test", false},
      {"*.b.test", "b.test", false},      {"w*.test", "www.test", true},
      {"w*.test", "vww.test", false},     {"a*c*e.test", "ab.Cde.test", true},
      {"a*c*e.test", "abde.test", false}, {"ab*ba", "aba", false},
  };
  for (const auto& [pattern, host, matches] : cases) {
    EXPECT_EQ(ssl::cmp_cn(pattern, host) == 0, matches) << pattern << " " << host;
  }
}

TEST_F(SslTest, TheSecondVerifierFindsEachFault) {
  const Credential middle = MakeAuthority("Middle", {.issuer = &listed_authority_});
  const Credential lower = MakeAuthority("Lower", {.issuer = &middle});
  const Credential false_root = MakeAuthority("Lab Root 0");
  const Credential false_middle = MakeAuthority("Middle");
  const Credential robbed = lab::ListedAuthority(22);
  const std::string stolen = "f5c86af36162f13a64f54f6dc9587c06";
  const std::pair<std::vector<Credential>, uint32_t> cases[] = {
      {{MakeLeaf(&lower), middle, lower}, 0},
      {{MakeLeaf(&lower), middle}, 0x02},
      {{MakeLeaf(&middle)}, 0x20},
      {{MakeLeaf(&false_root)}, 0x02},
      {{MakeLeaf(&false_middle), middle}, 0x02},
      {{MakeLeaf(&good_server_), good_server_}, 0x02},
      {{MakeLeaf(&middle, {.digest = "MD5"}), middle}, 0x02},
      {{MakeLeaf(&middle, {.host_names = {"other"}, .not_after = -1h}), middle}, 0x0c},
      {{MakeLeaf(&middle, {.name = "x", .host_names = {"local*"}, .not_before = 1h}), middle},
       0x10},
      {{MakeLeaf(&robbed)}, 0},
      {{MakeLeaf(&robbed, {.serial = stolen})}, 0x02},
      {{MakeLeaf(&listed_authority_, {.serial = stolen})}, 0},
  };
  const ssl::CertificateStore store(std::pmr::get_default_resource());
  for (const auto& row : cases) {
    SCOPED_TRACE(&row - cases);
    std::vector<ssl::Owned<X509>> owners;
    std::vector<X509*> chain;
    for (const Credential& sent : row.first) {
      chain.push_back(owners.emplace_back(ssl::CertificateFromPem(sent.certificate)).get());
    }
    ssl::Verification verification = {context_, store, "localhost", 0x43d};
    EXPECT_EQ(ssl::verifyCb(verification, chain) < 0, row.second != 0);
    EXPECT_EQ(verification.faults, row.second);
  }
}

}  // namespace
