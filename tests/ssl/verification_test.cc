#include <chrono>

#include "platform/clock.h"
#include "ssl/ca_directory.h"
#include "ssl_fixture.h"

namespace {

using namespace std::chrono_literals;
using lab::Credential;
using testing::ElementsAre;

struct Case {
  const char* what;
  Credential server;
  uint32_t result = 0;
  uint32_t faults = 0;
  uint32_t options = KRO_SSL_OPTIONS_DEFAULT;
  std::string chain = {};  // what the server sends after its own certificate
  std::string host = "localhost";
};

class VerificationTest : public SslTest {
 protected:
  VerificationTest() { EXPECT_EQ(Trust(root_), 0); }

  void Check(const Case& row, KroSslVerifyCallback callback = nullptr, void* argument = nullptr) {
    SCOPED_TRACE(row.what);
    Write("server", row.server);
    Write("chain", {row.chain, ""});
    const OpensslServer server(row.chain.empty() ? "" : "-cert_chain chain.pem");
    const Client client(context_, server.port, row.host);
    kroSslDisableOptionInternal(client.id, KRO_SSL_OPTIONS_INTERNAL);
    kroSslEnableOptionInternal(client.id, row.options);
    kroSslSetVerifyCallback(client.id, callback, argument);

    EXPECT_EQ(kroSslConnect(client.id), ErrorCode(row.result));
    EXPECT_EQ(client.Error(), std::pair(row.faults ? ErrorCode(0x8095f00a) : 0, row.faults));
    if (row.result == 0) {
      EXPECT_EQ(client.Send("abc\n"), 4);
      EXPECT_EQ(client.Receive(), "cba\n");
    } else {
      EXPECT_EQ(kroSslConnect(client.id), ErrorCode(row.result));
      EXPECT_LT(client.Send("secret"), 0);
    }
  }

  const Credential root_ = MakeAuthority("Root");
  const Credential middle_ = MakeAuthority("Middle", {.issuer = &root_});
  const Credential stranger_ = MakeAuthority("Stranger");
};

TEST_F(VerificationTest, FollowsChainsToATrustedRoot) {
  const Credential lower =
      MakeAuthority("Lower", {.issuer = &middle_, .key = lab::MakeEllipticKey()});
  const Credential impostor = MakeAuthority("Root", {.key = lab::MakeEllipticKey()});
  const Credential same_kind_of_key = MakeAuthority("Root", {.key = middle_.key});
  const Credential no_authority = MakeLeaf(&root_, {.name = "Leaf"});
  const Credential weak_middle = MakeAuthority("Weak", {.issuer = &root_, .digest = "MD5"});
  const Credential weak_root = MakeAuthority("Weak root", {.digest = "MD5"});
  ASSERT_EQ(Trust(weak_root), 0);

  const Case cases[] = {
      {"plain", MakeLeaf(&root_)},
      {"intermediate", MakeLeaf(&middle_), 0, 0, 0x425, middle_.certificate},
      {"wrong order", MakeLeaf(&lower), 0, 0, 0x425,
       root_.certificate + middle_.certificate + lower.certificate},
      {"intermediate missing", MakeLeaf(&middle_), 0x8095f00c, 0x20},
      {"unknown root", MakeLeaf(&stranger_), 0x8095f00c, 0x20},
      {"unknown root sent", MakeLeaf(&stranger_), 0x8095f00c, 0x20, 0x425, stranger_.certificate},
      {"self-signed", MakeLeaf(nullptr), 0x8095f00c, 0x20},
      {"the root's name", MakeLeaf(&same_kind_of_key), 0x8095f00a, 0x02},
      {"the root's name, sent", MakeLeaf(&impostor), 0x8095f00a, 0x02, 0x425, impostor.certificate},
      {"issued by a leaf", MakeLeaf(&no_authority), 0x8095f00a, 0x02, 0x425,
       no_authority.certificate},
      {"SHA-1", MakeLeaf(&root_, {.digest = "SHA1"})},
      {"MD5", MakeLeaf(&root_, {.digest = "MD5"}), 0x8095f00a, 0x02},
      {"MD5 above", MakeLeaf(&weak_middle), 0x8095f00a, 0x02, 0x425, weak_middle.certificate},
      {"MD5 in the root", MakeLeaf(&weak_root)},
  };
  for (const Case& row : cases) Check(row);
}

TEST_F(VerificationTest, TrustsOnlyWhatSignsItself) {
  const Credential orphan = MakeAuthority("Orphan", {.issuer = &stranger_});
  const Credential adopted = MakeAuthority("Orphan", {.issuer = &root_});
  const Credential stranger_under_root =
      MakeAuthority("Stranger", {.issuer = &root_, .key = stranger_.key});
  const Credential root_under_stranger =
      MakeAuthority("Root", {.issuer = &stranger_, .key = root_.key});
  const Credential pinned = MakeLeaf(nullptr, {.name = "pinned"});
  const Credential mimic = MakeAuthority("pinned");
  for (const Credential& loaded : {orphan, pinned}) ASSERT_EQ(Trust(loaded), 0);

  const Case cases[] = {
      {"a loaded intermediate", MakeLeaf(&orphan), 0x8095f00c, 0x20},
      {"with its chain", MakeLeaf(&orphan), 0x8095f00c, 0x20, 0x425,
       orphan.certificate + stranger_.certificate},
      {"in the way of a good chain", MakeLeaf(&adopted), 0, 0, 0x425, adopted.certificate},
      {"signed by a trusted root too", MakeLeaf(&stranger_), 0, 0, 0x425,
       stranger_under_root.certificate},
      {"signed by a stranger too", MakeLeaf(&root_), 0, 0, 0x425, root_under_stranger.certificate},
      {"a loaded server", pinned, 0, 0, 0x425, "", "pinned"},
      {"its name with another key", mimic, 0x8095f00c, 0x20, 0x425, "", "pinned"},
      {"issued by it", MakeLeaf(&pinned), 0x8095f00a, 0x02},
  };
  for (const Case& row : cases) Check(row);
}

TEST_F(VerificationTest, TrustsEachRootOfAName) {
  const Credential renewed_root = MakeAuthority("Root", {.key = middle_.key});
  const Credential namesake_of_listed = MakeAuthority("Lab Root 0");
  const Credential impostor = MakeAuthority("Root", {.key = lab::MakeEllipticKey()});
  for (const Credential& loaded : {renewed_root, namesake_of_listed}) ASSERT_EQ(Trust(loaded), 0);
  const Case cases[] = {
      {"the first", MakeLeaf(&root_)},
      {"the second", MakeLeaf(&renewed_root)},
      {"one of the list, with a namesake among the loaded", good_server_},
      {"none", MakeLeaf(&impostor), 0x8095f00a, 0x02},
  };
  for (const Case& row : cases) Check(row);
}

// An authority may vouch for its new key with the old one. Both certificates then have one name,
// and only what the server's certificate says about its issuer tells them apart: a digest of the
// key, or a serial number.
TEST_F(VerificationTest, FollowsAnAuthorityToItsNewKey) {
  const std::string make = R"(sh -ec '
    printf "subjectKeyIdentifier = hash\nauthorityKeyIdentifier = $issuer\n" >leaf.ext
    printf "subjectKeyIdentifier = hash\nbasicConstraints = CA:TRUE\n" >authority.ext
    for name in old new server; do
      openssl req -new -newkey rsa:2048 -nodes -keyout $name.key -out $name.csr -subj /CN=$name
    done
    sign() { openssl x509 -req "$@"; }
    sign -set_serial 1 -in old.csr -signkey old.key -extfile authority.ext -out old.pem
    sign -set_serial 2 -in new.csr -subj /CN=old -CA old.pem -CAkey old.key \
        -extfile authority.ext -out new.pem
    sign -set_serial 3 -in server.csr -CA new.pem -CAkey new.key -extfile leaf.ext -out server.pem
    openssl verify -CAfile old.pem -untrusted new.pem server.pem' 2>&1)";
  for (const std::string issuer : {"keyid", "issuer:always"}) {
    SCOPED_TRACE(issuer);
    EXPECT_THAT(OutputOf("env issuer=" + issuer + " " + make),
                testing::HasSubstr("server.pem: OK"));
    ASSERT_EQ(Trust(lab::ReadCredential(device_.folder() / "old")), 0);
    const OpensslServer server("-cert_chain new.pem");
    const Client client(context_, server.port, "server");
    EXPECT_EQ(kroSslConnect(client.id), 0);
  }
}

TEST_F(VerificationTest, ComparesHostNames) {
  const Credential names =
      MakeLeaf(&root_, {.host_names = {"a.test", "*.b.test", "*.0.0.1", "127.0.0.2"}});
  const Case cases[] = {
      {"another name", MakeLeaf(&root_, {.name = "other"}), 0x8095f00b, 0x04},
      {"and no issuer", MakeLeaf(&stranger_, {.name = "other"}), 0x8095f00b, 0x24},
      {"common name beside others", names, 0x8095f00b, 0x04},
      {"capitals and a dot", names, 0, 0, 0x425, "", "A.Test."},
      {"wildcard", names, 0, 0, 0x425, "", "x.b.test"},
      {"two labels", names, 0x8095f00b, 0x04, 0x425, "", "y.x.b.test"},
      {"an address", names, 0, 0, 0x425, "", "127.0.0.2"},
      {"wildcard for an address", names, 0x8095f00b, 0x04, 0x425, "", "127.0.0.1"},
      {"leading dot", names, 0x8095f00b, 0x04, 0x425, "", ".test"},
      {"no name", names, 0x8095f00b, 0x04, 0x425, "", ""},
  };
  for (const Case& row : cases) Check(row);
}

TEST_F(VerificationTest, ChecksOnlyWhatTheOptionsAsk) {
  const Credential expired = MakeLeaf(&root_, {.not_after = -1h});
  const Credential early = MakeLeaf(&root_, {.not_before = 1h});
  const Credential old_middle = MakeAuthority("Old", {.issuer = &root_, .not_after = -1h});
  const Credential all_wrong =
      MakeLeaf(&stranger_, {.name = "other", .not_after = -1h, .digest = "MD5"});
  const Case cases[] = {
      {"expired", expired},
      {"expired, asked", expired, 0x8095f00d, 0x08, 0x42d},
      {"expired, the other asked", expired, 0, 0, 0x435},
      {"early", early},
      {"early, asked", early, 0x8095f00e, 0x10, 0x435},
      {"both", MakeLeaf(&old_middle, {.not_before = 1h}), 0x8095f00d, 0x18, 0x43d,
       old_middle.certificate},
      {"expired, and no root looked for", MakeLeaf(&old_middle), 0x8095f00d, 0x08, 0x0d,
       old_middle.certificate},
      {"all asked", all_wrong, 0x8095f00b, 0x2e, 0x3f},
      {"nothing asked", all_wrong, 0, 0, 0x01},
      {"no verification", all_wrong, 0, 0, 0xd3e},
  };
  for (const Case& row : cases) Check(row);
}

TEST_F(VerificationTest, GoesByTheDevicesClockInUtc) {
  const Credential server = MakeLeaf(&root_, {.not_before = -1h, .not_after = 1h});
  platform::SetTimeZone({.minutes_east = 540, .daylight_saving_minutes = 0});
  Check({"far east", server, 0, 0, 0x3f});
  platform::PassTime(2h);
  Check({"later", server, 0x8095f00d, 0x08, 0x3f});
}

TEST_F(VerificationTest, TrustsTheCaListAsItIsNow) {
  const Credential second_group = lab::ListedAuthority(5);
  const Credential last = lab::ListedAuthority(48);
  const Credential unlisted = lab::ListedAuthority(23);
  Check({"group 1", good_server_, 0, 0, 0x525});
  Check({"group 2", MakeLeaf(&second_group)});
  Check({"group 2, own only", MakeLeaf(&second_group), 0x8095f00c, 0x20, 0x525});
  Check({"own root, own only", MakeLeaf(&root_), 0, 0, 0x525});
  Check({"group 14", MakeLeaf(&last)});
  Check({"in the file, but in no group", MakeLeaf(&unlisted), 0x8095f00c, 0x20});

  DamageCaList(ssl::kCaDirectory[5].offset);
  Check({"damaged", MakeLeaf(&second_group), 0x8095f00c, 0x20});
  Check({"before the damage", good_server_});
  lab::InstallCaList(device_.folder());
  Check({"mended", MakeLeaf(&second_group)});
  std::filesystem::remove(ca_list_);
  Check({"no file", good_server_, 0x8095f00c, 0x20});
  Check({"own root, no file", MakeLeaf(&middle_), 0, 0, 0x425, middle_.certificate});
  ASSERT_EQ(kroSslUnloadCert(context_), 0);
  Check({"unloaded", MakeLeaf(&root_), 0x8095f00c, 0x20});
}

struct Heard {
  int32_t answer;
  uint32_t faults = ~0u;
  std::vector<std::string> names = {};
};

int32_t Listen(int32_t context, uint32_t faults, const KroSslCert* const* chain, int32_t count,
               void* argument) {
  Heard& heard = *static_cast<Heard*>(argument);
  heard.faults = faults;
  for (const KroSslCert* cert : std::span(chain, count)) {
    KroSslCertName* const name = kroSslGetSubjectName(context, cert);
    char type[20];
    char value[20];
    int32_t length = 0;
    kroSslGetNameEntryInfo(context, name, 0, type, sizeof type, value, sizeof value, &length);
    heard.names.emplace_back(value, length);
    kroSslFreeSslCertName(context, name);
  }
  return heard.answer;
}

TEST_F(VerificationTest, TheCallbackHasTheLastWord) {
  Heard heard = {.answer = -7};
  Check({"refuses", MakeLeaf(&middle_), 0xfffffff9, 0, 0x425, middle_.certificate}, Listen, &heard);
  EXPECT_EQ(heard.faults, 0);
  EXPECT_THAT(heard.names, ElementsAre("localhost", "Middle", "Root"));

  heard = {.answer = 3};
  Check({"accepts", MakeLeaf(&stranger_, {.name = "other"}), 0, 0x24}, Listen, &heard);
  EXPECT_EQ(heard.faults, 0x24);
  EXPECT_THAT(heard.names, ElementsAre("other"));

  heard = {.answer = ssl::kWouldBlock};
  Check({"no lookup, and an odd code", MakeLeaf(&root_), 0x8095f00f, 0, 0x05}, Listen, &heard);
  EXPECT_THAT(heard.names, ElementsAre());
}

}  // namespace
