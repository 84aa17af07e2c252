// Loading, the CA list file, and the fields of certificates; the openssl command is the judge.
#include <algorithm>
#include <regex>

#include "ssl/ca_directory.h"
#include "ssl_fixture.h"

namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

// By group and bit.
constexpr int kWalkOrder[] = {0,  1,  2,  3,  4,  5,  6,  7,  8,  9,  10, 11, 44, 45, 46, 47, 20,
                              21, 22, 39, 38, 41, 40, 42, 43, 12, 13, 14, 49, 36, 50, 51, 32, 33,
                              34, 35, 15, 16, 17, 18, 19, 30, 31, 29, 24, 25, 26, 27, 28, 48};

std::string WithCrLf(const std::string& text) {
  return std::regex_replace(text, std::regex("\n"), "\r\n");
}

std::string EntryAt(int position) { return WithCrLf(lab::ListedAuthority(position).certificate); }

std::string BytesOf(const KroSslCert& cert) { return {cert.der, cert.der + cert.length}; }

KroSslCert CertOf(const std::string& der) {
  return {reinterpret_cast<const uint8_t*>(der.data()), static_cast<int32_t>(der.size())};
}

class CertificateTest : public SslTest {
 protected:
  // Returns the bytes of all certificates in the text, one after the other.
  std::string DerOf(const std::string& pem) {
    Write("judged", {pem, ""});
    return OutputOf("sh -c 'grep -v -- - judged.pem | base64 -d'");
  }

  // Returns "type=value" for each entry, and frees the name.
  std::vector<std::string> EntriesOf(KroSslCertName* name) {
    std::vector<std::string> entries;
    for (int32_t i = 0; i < kroSslGetNameEntryCount(context_, name); ++i) {
      char type[32];
      char value[64];
      int32_t length = 0;
      EXPECT_EQ(kroSslGetNameEntryInfo(context_, name, i, type, 32, value, 64, &length), 0);
      entries.push_back(type + ("=" + std::string(value, length)));
    }
    EXPECT_EQ(kroSslFreeSslCertName(context_, name), 0);
    return entries;
  }
};

TEST_F(CertificateTest, ListsRootsAndThenTheFileInWalkOrder) {
  const int32_t before = PoolInUse();
  const std::string first = MakeAuthority("First").certificate;
  const std::string second = MakeAuthority("Second").certificate;
  const std::string texts[] = {first, WithCrLf(second) + '\0', "-----\nbm8=\n-----\n", first};
  const KroSslPem pems[] = {PemOf(texts[0]), PemOf(texts[1]), PemOf(texts[2]), PemOf(texts[3])};
  const KroSslPem* const roots[] = {&pems[0], &pems[1], &pems[2], &pems[3]};
  EXPECT_EQ(kroSslLoadCert(context_, 4, roots, nullptr, nullptr), ErrorCode(0x8095f005));

  KroSslCaList list;
  ASSERT_EQ(kroSslGetCaList(context_, &list), 0);
  EXPECT_EQ(list.count, 52);
  std::string ders;
  for (const KroSslCert* cert : std::span(list.certs, list.count)) ders += BytesOf(*cert);
  std::string expected = first + second;
  for (const int position : kWalkOrder) expected += lab::ListedAuthority(position).certificate;
  EXPECT_TRUE(ders == DerOf(expected));

  EXPECT_EQ(kroSslFreeCaList(context_, &list), 0);
  EXPECT_EQ(kroSslFreeCaList(context_, &list), ErrorCode(0x8095f007));
  EXPECT_EQ(kroSslUnloadCert(context_), 0);
  EXPECT_EQ(PoolInUse(), before);
}

TEST_F(CertificateTest, RefusesEveryTruncatedRoot) {
  const std::string whole = good_server_.certificate;
  for (size_t size = 0; size <= whole.find("-----END"); ++size) {
    ASSERT_EQ(Trust({whole.substr(0, size), ""}), ErrorCode(0x8095f005)) << size;
  }
}

TEST_F(CertificateTest, HandsOutTheFilesTexts) {
  const int32_t before = PoolInUse();
  KroSslCaCerts certs;
  ASSERT_EQ(kroSslGetCaCerts(context_, &certs), 50);
  std::vector<int> positions(std::begin(kWalkOrder), std::end(kWalkOrder));
  std::rotate(positions.begin(), positions.begin() + 4, positions.begin() + 5);
  for (int i = 0; i < certs.count; ++i) {
    EXPECT_EQ(std::string(certs.certs[i].text, certs.certs[i].length), EntryAt(positions[i]));
  }
  EXPECT_EQ(kroSslFreeCaCerts(context_, &certs), 0);
  EXPECT_EQ(PoolInUse(), before);

  for (const auto& [position, offset, length] :
       {std::tuple(0, 18, 1410), {4, 5738, 1410}, {36, 53058, 1282}, {51, 72856, 1250}}) {
    EXPECT_EQ(ssl::kCaDirectory[position].offset, offset);
    EXPECT_EQ(ssl::kCaDirectory[position].length, length);
  }
}

TEST_F(CertificateTest, PicksEntriesByGroupAndMask) {
  const std::tuple<int32_t, int32_t, uint32_t> counts[] = {
      {1, -1, 5},           {2, -1, 0},         {6, -1, 4},   {7, -1, 3},
      {2, 0x7f, 7},         {0, -1, 50},        {0, 0x40, 1}, {1, 0x20, 0x8095f004},
      {15, -1, 0x8095f004}, {-1, 1, 0x8095f004}};
  int32_t needed;
  for (const auto& [group, mask, count] : counts) {
    EXPECT_EQ(kroSslLoadRootCACert(group, mask, nullptr, nullptr, 0, &needed), ErrorCode(count))
        << group << " " << mask;
  }

  ASSERT_EQ(kroSslLoadRootCACert(1, 0x11, nullptr, nullptr, 0, &needed), 2);
  std::vector<char> buffer(needed + 1);
  KroSslCaNode own = {"own", nullptr, 3};
  KroSslCaNode* list = &own;
  EXPECT_EQ(kroSslLoadRootCACert(1, 0x11, &list, &buffer[1], needed - 1, &needed),
            ErrorCode(0x809517d5));
  ASSERT_EQ(kroSslLoadRootCACert(1, 0x11, &list, &buffer[1], needed, &needed), 2);
  std::vector<std::string> texts;
  for (; list != nullptr; list = list->next) texts.push_back(list->text);
  EXPECT_THAT(texts, ElementsAre("own", EntryAt(4), EntryAt(0)));
}

TEST_F(CertificateTest, RefusesAFileThatIsNotTheOneInstalled) {
  const int32_t before = PoolInUse();
  const auto expect_failure = [&](uint32_t code) {
    KroSslCaList list;
    KroSslCaCerts certs;
    EXPECT_EQ(kroSslGetCaList(context_, &list), ErrorCode(code));
    EXPECT_EQ(kroSslGetCaCerts(context_, &certs), ErrorCode(code));
    EXPECT_EQ(PoolInUse(), before);
  };
  DamageCaList(ssl::kCaDirectory[20].offset);
  expect_failure(0x8095f007);
  lab::InstallCaList(device_.folder());
  std::filesystem::resize_file(ca_list_, std::filesystem::file_size(ca_list_) - 1);
  expect_failure(0x8095f007);
  std::filesystem::remove(ca_list_);
  expect_failure(0x80020002);
}

TEST_F(CertificateTest, ReadsSerialsAsTheyAreEncoded) {
  for (const std::string serial : {"047ECBE9", "F5C86AF36162F13A64F54F6DC9587C06"}) {
    const std::string der = DerOf(MakeLeaf(nullptr, {.serial = serial}).certificate);
    const KroSslCert cert = CertOf(der);
    int32_t length = 0;
    ASSERT_EQ(kroSslGetSerialNumber(context_, &cert, nullptr, &length), 0);
    EXPECT_THAT(
        OutputOf("openssl asn1parse -in judged.pem"),
        testing::ContainsRegex("l= *" + std::to_string(length) + " prim: INTEGER *:" + serial));

    std::string bytes(length, '?');
    ASSERT_EQ(kroSslGetSerialNumber(context_, &cert, bytes.data(), &length), 0);
    EXPECT_THAT(der, HasSubstr("\x02" + std::string(1, length) + bytes));
    std::string two = "???";
    length = 2;
    ASSERT_EQ(kroSslGetSerialNumber(context_, &cert, two.data(), &length), 0);
    EXPECT_EQ(two, bytes.substr(0, 2) + "?");
  }
}

TEST_F(CertificateTest, ReadsTimesOfBothEncodings) {
  std::string der = DerOf(MakeLeaf(nullptr, {.not_after = std::chrono::years(60)}).certificate);
  const KroSslCert cert = CertOf(der);
  KroRtcTick tick;
  for (const auto& [get, option] :
       {std::pair(&kroSslGetNotBefore, "-startdate"), {&kroSslGetNotAfter, "-enddate"}}) {
    std::string date =
        OutputOf(std::string("openssl x509 -in judged.pem -noout -dateopt iso_8601 ") + option);
    date = std::regex_replace(date, std::regex(".*=(.*) (.*)\n"), "$1T$2");
    KroRtcTick expected;
    ASSERT_EQ(kroRtcParseRFC3339(&expected, date.c_str()), 0) << date;
    ASSERT_EQ(get(context_, &cert, &tick), 0);
    EXPECT_EQ(tick, expected);
  }

  const std::string start_of_validity = "\x30\x20\x17\x0d";
  der.replace(der.find(start_of_validity) + 6, 2, "13");
  EXPECT_EQ(kroSslGetNotBefore(context_, &cert, &tick), ErrorCode(0x80b50004));
}

TEST_F(CertificateTest, ReadsNamesEntryByEntry) {
  const int32_t before = PoolInUse();
  Write("issuer", MakeAuthority("Issuer"));
  const std::string der = OutputOf(
      "openssl req -x509 -config /dev/null -key issuer.key -CA issuer.pem -CAkey issuer.key "
      "-outform DER -subj "
      "/C=SE/ST=North/L=Town/O=Lab+OU=Tests/CN=console/emailAddress=a@b.test/title=Dr "
      "2>/dev/null");  // some versions of openssl warn here
  const KroSslCert cert = CertOf(der);
  EXPECT_THAT(EntriesOf(kroSslGetIssuerName(context_, &cert)), ElementsAre("commonName=Issuer"));
  EXPECT_THAT(EntriesOf(kroSslGetSubjectName(context_, &cert)),
              ElementsAre("countryName=SE", "stateOrProvinceName=North", "localityName=Town",
                          "organizationName=Lab", "organizationalUnitName=Tests",
                          "commonName=console", "pkcs9_emailAddress=a@b.test", "=Dr"));

  KroSslCertName* const name = kroSslGetIssuerName(context_, &cert);
  char type[] = "????????";
  char value[] = "????????";
  int32_t length;
  ASSERT_EQ(kroSslGetNameEntryInfo(context_, name, 0, type, 4, value, 3, &length), 0);
  EXPECT_STREQ(type, "com");
  EXPECT_STREQ(value, "Iss?????");
  EXPECT_EQ(length, 6);
  for (const int32_t index : {-1, 1}) {
    EXPECT_EQ(kroSslGetNameEntryInfo(context_, name, index, type, 4, value, 3, &length),
              ErrorCode(0x8095f007));
  }
  kroSslFreeSslCertName(context_, name);

  for (KroSslCert cut = {cert.der, 0}; cut.length < cert.length; ++cut.length) {
    ASSERT_EQ(kroSslGetSubjectName(context_, &cut), nullptr);
  }
  EXPECT_EQ(PoolInUse(), before);
}

}  // namespace
