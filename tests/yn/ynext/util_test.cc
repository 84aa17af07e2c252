// Tests of numbers, Base64, characters, ids, JIDs and settings.
#include "base/bytes.h"
#include "base/text.h"
#include "support/code.h"
#include "support/device_settings.h"
#include "system/regmgr/regmgr.h"
#include "yn/ynext/util/base64.h"
#include "yn/ynext/util/characters.h"
#include "yn/ynext/util/jid.h"
#include "yn/ynext/util/number_text.h"
#include "yn/ynext/util/settings.h"

namespace {

using testing::ElementsAre;

template <typename T>
std::optional<T> Read(int32_t (*convert)(const char*, T*, int32_t, uint32_t*), const char* text) {
  T value;
  const uint32_t result = convert(text, &value, 10, nullptr);
  EXPECT_THAT(result, testing::AnyOf(0u, 0x8055800e));
  return result == 0 ? std::optional(value) : std::nullopt;
}

TEST(NumberText, EachWidthIsReadToItsLimitsAndNoFurther) {
  EXPECT_EQ(Read(kroYnStrToInt32, "-2147483648"), INT32_MIN);
  EXPECT_EQ(Read(kroYnStrToInt32, "2147483648"), std::nullopt);
  EXPECT_EQ(Read(kroYnStrToUInt32, "4294967295"), UINT32_MAX);
  EXPECT_EQ(Read(kroYnStrToUInt32, "4294967296"), std::nullopt);
  EXPECT_EQ(Read(kroYnStrToInt64, "-9223372036854775808"), INT64_MIN);
  EXPECT_EQ(Read(kroYnStrToInt64, "9223372036854775808"), std::nullopt);
  EXPECT_EQ(Read(kroYnStrToUInt64, "18446744073709551615"), UINT64_MAX);
  EXPECT_EQ(Read(kroYnStrToUInt64, "18446744073709551616"), std::nullopt);
  EXPECT_EQ(Read(kroYnStrToUInt64, " -1"), std::nullopt);
  EXPECT_EQ(Read(kroYnStrToInt32, "x1"), std::nullopt);
  int32_t value;
  uint32_t consumed;
  ASSERT_EQ(kroYnStrToInt32("  42xyz", &value, 10, &consumed), 0);
  EXPECT_EQ(consumed, 4u);
}

TEST(NumberText, IsWrittenWithItsFlagsIfItsNulFits) {
  const struct {
    int64_t value;
    uint32_t base, flags;
    std::string text;
  } kCases[] = {{INT64_MIN, 10, 0, "-9223372036854775808"},
                {-5, 10, 4, "-5"},
                {5, 10, 6, "+5"},
                {0, 10, 4, "0"},
                {255, 16, 3, "0XFF"},
                {-255, 16, 2, "-0xff"},
                {255, 8, 2, "0377"},
                {35, 36, 1, "Z"}};
  char text[32];
  for (const auto& [value, base, flags, expected] : kCases) {
    uint32_t length;
    ASSERT_EQ(kroYnInt64ToStr(nullptr, 0, value, base, flags, &length), 0);
    EXPECT_EQ(Code(kroYnInt64ToStr(text, length, value, base, flags, nullptr)), 0x80558008);
    ASSERT_EQ(kroYnInt64ToStr(text, length + 1, value, base, flags, nullptr), 0);
    EXPECT_EQ(text, expected);
  }
  EXPECT_EQ(Code(kroYnUInt32ToStr(text, sizeof(text), 1, 37, 0, nullptr)), 0x80558009);
}

TEST(NumberText, HexGoesBothWays) {
  uint8_t bytes[2];
  char text[5];
  EXPECT_EQ(Code(kroYnStrParseHex("0aF", bytes, 2)), 0x80558009);
  EXPECT_EQ(Code(kroYnStrParseHex("0G", bytes, 2)), 0x80558009);
  EXPECT_EQ(Code(kroYnStrParseHex("0aFF", bytes, 1)), 0x80558008);
  ASSERT_EQ(kroYnStrParseHex("0aFF", bytes, 2), 0);
  EXPECT_EQ(Code(kroYnStrBuildHex(text, 4, bytes, 2, 1)), 0x80558008);
  ASSERT_EQ(kroYnStrBuildHex(text, 5, bytes, 2, 1), 0);
  EXPECT_STREQ(text, "0AFF");
}

std::string Encoded(auto encode, std::string_view bytes) {
  char text[16];
  return std::string(text, encode(base::AsBytes(bytes).data(), text, bytes.size()));
}

std::string Decoded(auto decode, std::string_view text) {
  uint8_t bytes[6];
  const int32_t count = decode(text.data(), text.size(), bytes, sizeof(bytes));
  if (count < 0) return Code(count) == 0x80558003 ? "length" : "character";
  return std::string(bytes, bytes + count);
}

TEST(Base64, TheVectorsOfRfc4648GoBothWaysInBothAlphabets) {
  const struct {
    std::string_view bytes, text, url;
  } kCases[] = {{"f", "Zg==", "Zg"},
                {"fo", "Zm8=", "Zm8"},
                {"foo", "Zm9v", "Zm9v"},
                {"foob", "Zm9vYg==", "Zm9vYg"},
                {"fooba", "Zm9vYmE=", "Zm9vYmE"},
                {"foobar", "Zm9vYmFy", "Zm9vYmFy"},
                {"\xfb\xff", "+/8=", "-_8"}};
  EXPECT_EQ(Encoded(kroYnBase64Encoder, ""), "");
  for (const auto& [bytes, text, url] : kCases) {
    EXPECT_EQ(Encoded(kroYnBase64Encoder, bytes), text);
    EXPECT_EQ(Encoded(kroYnBase64UrlEncoder, bytes), url);
    EXPECT_EQ(Decoded(kroYnBase64Decoder, text), bytes);
    EXPECT_EQ(Decoded(kroYnBase64UrlDecoder, url), bytes);
    EXPECT_EQ(kroYnBase64GetDecodeSize(text.data(), text.size()), std::ssize(bytes));
    EXPECT_EQ(kroYnBase64UrlGetDecodeSize(url.data(), url.size()), std::ssize(bytes));
  }
}

TEST(Base64, RefusesWhatIsMalformedOrTooLong) {
  const char* kCases[][3] = {{"", "length", "character"},
                             {"Z", "length", "character"},
                             {"Zg", "length", "f"},
                             {"Zg==", "f", "f"},
                             {"Zm\xe9v", "character", "character"},
                             {"Zg=v", "character", "character"},
                             {"Zg==Zg==", "character", "character"},
                             {"+/8=", "\xfb\xff", "character"},
                             {"-_8=", "character", "\xfb\xff"},
                             {"Zm9vYmFyZg==", "length", "length"}};
  for (const auto& [text, standard, url] : kCases) {
    EXPECT_EQ(Decoded(kroYnBase64Decoder, text), standard) << text;
    EXPECT_EQ(Decoded(kroYnBase64UrlDecoder, text), url) << text;
  }
}

TEST(Characters, AreCountedUnlessOneIsBrokenOrAControl) {
  const char* text = "\té€😀x";
  EXPECT_EQ(kroYnUtilNumChars(text), 5);
  for (const char* bad : {"\x01", "\x7f", "\x80", "\xc1\x80", "\xe2\x82", "\xe2\x82x", "\xff"}) {
    EXPECT_EQ(Code(kroYnUtilNumChars(bad)), 0x80550608) << bad;
  }
  const char* position;
  ASSERT_EQ(kroYnUtilGetNthChar(3, text, &position), 0);
  EXPECT_STREQ(position, "😀x");
  ASSERT_EQ(kroYnUtilGetNthChar(9, text, &position), 0);
  EXPECT_STREQ(position, "");
}

KroYnId Id(std::string_view name, KroYnPlatformType platform) {
  KroYnId id = {{}, {'a', 'b', 'g', 'b'}, {}, 1, {}};
  base::CopyPadded(id.handle.data, name);
  kroYnSetPlatformType(&id, platform);
  return id;
}

TEST(Ids, AnEmptyPlatformMatchesAnyAndSortsAsOurs) {
  const KroYnId plain = Id("Anna", KRO_YN_PLATFORM_TYPE_NONE);
  const KroYnId jr5 = Id("Anna", KRO_YN_PLATFORM_TYPE_JR5);
  KroYnId other = plain;
  ASSERT_EQ(kroYnUtilCanonicalizeYnIdForKx9(&other, 0), 0);
  EXPECT_EQ(kroYnGetPlatformType(&other), 3);
  EXPECT_EQ(kroYnCmpYnId(&jr5, &plain), 0);
  EXPECT_EQ(Code(kroYnCmpYnId(&jr5, &other)), 0x80550609);
  const auto order = [&](const KroYnId& id) {
    int32_t result = 9;
    kroYnCmpYnIdInOrder(&plain, &id, &result);
    return result;
  };
  EXPECT_EQ(order(other), 0);
  EXPECT_EQ(order(jr5), 1);
  EXPECT_EQ(order(Id("anna", KRO_YN_PLATFORM_TYPE_JR5)), -1);
  other.valid = 0;
  EXPECT_EQ(Code(kroYnCmpYnId(&plain, &other)), 0x80550605);
}

TEST(Ids, OnlineIdsEndAtTheirNulOrAfterSixteenCharacters) {
  KroYnOnlineId a = Id("0123456789abcdef", {}).handle, b = a;
  b.term = 'x';
  EXPECT_EQ(kroYnCmpOnlineId(&a, &b), 0);
  b.data[15] = 'F';
  EXPECT_EQ(Code(kroYnCmpOnlineId(&a, &b)), 0x80550609);
  a.data[4] = b.data[4] = '\0';
  EXPECT_EQ(kroYnCmpOnlineId(&a, &b), 0);
}

TEST(Ids, TitleIdsGoBothWays) {
  KroYnCommunicationId id;
  for (const char* bad : {"", "ABCD", "ABCD12345", "ABCD12345-00", "ABCD12345_000"}) {
    EXPECT_EQ(Code(kroYnUtilParseTitleId(&id, bad)), 0x8055060a) << bad;
  }
  ASSERT_EQ(kroYnUtilParseTitleId(&id, "ABCD12345_7x"), 0);
  char text[13];
  EXPECT_EQ(Code(kroYnUtilBuildTitleId(&id, text, 12)), 0x80550602);
  ASSERT_EQ(kroYnUtilBuildTitleId(&id, text, 13), 0);
  EXPECT_STREQ(text, "ABCD12345_07");
}

TEST(Jid, IsCutIntoItsPartsWithinTheSizeThatItAskedFor) {
  const char* kCases[][4] = {{"  a+b@x.y/kx9/z", "a+b", "x.y", "kx9/z"},
                             {"x.y", "", "x.y", ""},
                             {"@x", "", "x", ""},
                             {"a@x.y./r", "a", "x.y", "/r"},
                             {"a@", "a", "", ""}};
  for (const auto& [text, user, domain, resource] : kCases) {
    uint32_t size;
    ASSERT_EQ(kroYnUtilParseJid(nullptr, text, nullptr, 0, &size), 0);
    std::vector<char> buffer(size);
    KroYnJid jid;
    EXPECT_EQ(Code(kroYnUtilParseJid(&jid, text, buffer.data(), size - 1, nullptr)), 0x80550602);
    ASSERT_EQ(kroYnUtilParseJid(&jid, text, buffer.data(), size, nullptr), 0);
    EXPECT_THAT((std::vector<std::string>{jid.user, jid.domain, jid.resource}),
                ElementsAre(user, domain, resource));
  }
}

class SettingsTest : public testing::Test {
 protected:
  void Load(const std::string& settings) {
    WriteSettings(device_, settings);
    kroRegMgrModuleStart();
  }

  TestDevice device_{"service_domain = online.lab\n"};
};

TEST_F(SettingsTest, OnlyAnEnvironmentThatWasReadIsKept) {
  char name[17];
  EXPECT_LT(kroYnUtilGetEnv(name), 0);
  for (const std::string stored : {"0123456789abcdef", "other"}) {
    Load("OnlineEnvironment = " + stored + "\n");
    memset(name, 'x', sizeof(name));
    ASSERT_EQ(kroYnUtilGetEnv(name), 0);
    EXPECT_STREQ(name, "0123456789abcdef");
  }
}

TEST_F(SettingsTest, AConsolesIdBecomesAJidAndComesBack) {
  Load("OnlineEnvironment = yn\n");
  const KroYnId id = Id("Anna", KRO_YN_PLATFORM_TYPE_KX9);
  KroYnJid jid;
  char parts[64], text[64];
  ASSERT_EQ(kroYnUtilYnIdToJid(&jid, &id, parts, sizeof(parts), nullptr), 0);
  ASSERT_EQ(kroYnUtilSerializeJid(&jid, text, sizeof(text), nullptr), 0);
  EXPECT_STREQ(text, "Anna@ab.gb.yn.online.lab/kx9");
  KroYnId back;
  ASSERT_EQ(kroYnUtilJidToYnId(&back, &jid), 0);
  EXPECT_EQ(memcmp(&back, &id, sizeof(id)), 0);

  for (const char* foreign :
       {"ab.gb.yn.online.lab", "A@ab.gb.online.lab", "A@ab.gb.yn.online.lab.x", "A@a",
        "A@abc.gb.yn.online.lab", "A@ab.gb.yn.online.lab/12345",
        "0123456789abcdefg@ab.gb.yn.online.lab"}) {
    ASSERT_EQ(kroYnUtilParseJid(&jid, foreign, parts, sizeof(parts), nullptr), 0);
    EXPECT_EQ(Code(kroYnUtilJidToYnId(&back, &jid)), 0x80550604) << foreign;
  }
}

}  // namespace
