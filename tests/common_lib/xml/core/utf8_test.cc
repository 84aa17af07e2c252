/*
 * Checks the helpers that judge, encode and decode characters, and those that turn the digits of a
 * character reference into bytes. The inputs lie mostly at the borders of ranges, where a wrong
 * comparison shows. Encoding and decoding work on plain numbers and don't ask whether XML allows
 * the character; ResolveCharRef does ask.
 */
#include "common_lib/xml/core/utf8.h"

#include <gtest/gtest.h>

#include <string>

namespace {

using base::ErrorCode;

TEST(XmlUtf8Test, KnowsTheCharactersOfXml) {
  for (uint32_t code_point : {0x9u, 0xAu, 0xDu, 0x20u, 0xD7FFu, 0xE000u, 0xFFFDu, 0x10FFFFu}) {
    EXPECT_TRUE(zHroUTF8Utils::IsValidUnicodeXMLCharacter(code_point)) << code_point;
  }
  // Neighbours of the accepted values: 0xD800 and 0xDFFF bound the surrogates, and 0xFFFE follows
  // the last accepted value of its range.
  for (uint32_t code_point :
       {0x0u, 0x8u, 0xBu, 0x1Fu, 0xD800u, 0xDFFFu, 0xFFFEu, 0xFFFFu, 0x110000u, 0xFFFFFFFFu}) {
    EXPECT_FALSE(zHroUTF8Utils::IsValidUnicodeXMLCharacter(code_point)) << code_point;
  }
}

TEST(XmlUtf8Test, KnowsNames) {
  for (const char* name : {"a", "_", ":", "a1:b-c._", "\u00E9t\u00E9", "\u20AC", "\U00010000x"}) {
    EXPECT_TRUE(zHroUTF8Utils::IsValidXMLName(name)) << name;
  }
  // The last five hold broken UTF-8: a lead byte at the end or before a letter, a sequence cut
  // short, a lone continuation byte, and a lead byte of the old five-byte form.
  for (const char* name :
       {"", "1", "-a", ".a", "a b", "a<", "a\xC3", "a\xC3z", "\xE2\x82", "\xA9", "\xF8\x80"}) {
    EXPECT_FALSE(zHroUTF8Utils::IsValidXMLName(name)) << name;
  }
}

// Goes through the lengths from one to six bytes. 0x7F still fits in one; 0x80 needs two, with its
// upper bits in 0xC2 and its lower six in 0x80.
TEST(XmlUtf8Test, EncodesWhatItDecodes) {
  const struct {
    uint32_t code_point;
    std::string bytes;
  } kCases[] = {
      {0x41, "A"},
      {0x7F, "\x7F"},
      {0x80, "\xC2\x80"},
      {0xE9, "\u00E9"},
      {0x7FF, "\u07FF"},
      {0x20AC, "\u20AC"},
      {0xFFFF, "\xEF\xBF\xBF"},
      {0x10000, "\U00010000"},
      {0x200000, "\xF8\x88\x80\x80\x80"},
      {0x7FFFFFFF, "\xFD\xBF\xBF\xBF\xBF\xBF"},
  };
  for (const auto& [code_point, bytes] : kCases) {
    char out[6];
    const int32_t length = zHroUTF8Utils::UnicodeToUTF8Char(out, code_point);
    EXPECT_EQ(std::string(out, length), bytes);
    uint32_t decoded = 0;
    EXPECT_EQ(UTF8ToUnicode(out, length, &decoded), 0);
    EXPECT_EQ(decoded, code_point);
  }
  char out[6];
  // The six-byte form holds 31 bits, so this value has no encoding and the length is 0.
  EXPECT_EQ(zHroUTF8Utils::UnicodeToUTF8Char(out, 0x80000000), 0);
  // Lengths outside 1 to 6 must be refused before a byte is read, since "A" is shorter than 7. The
  // output is still set, to 0.
  for (int32_t length : {0, 7}) {
    uint32_t decoded = 1;
    EXPECT_EQ(UTF8ToUnicode("A", length, &decoded), ErrorCode(0x80850020));
    EXPECT_EQ(decoded, 0u);
  }
}

TEST(XmlUtf8Test, ReadsNumbersWhole) {
  using Reader = zHResult (*)(int32_t*, std::string_view);
  const struct {
    Reader read;
    std::string digits;
    uint32_t result;
    int32_t value;
  } kCases[] = {
      {zHroUTF8Utils::GetDecimalInteger, "0065", 0, 65},
      {zHroUTF8Utils::GetDecimalInteger, "2147483647", 0, 2147483647},
      {zHroUTF8Utils::GetDecimalInteger, "2147483648", 0x8085000B, -1},
      {zHroUTF8Utils::GetDecimalInteger, "4294967361", 0x8085000B, -1},
      {zHroUTF8Utils::GetDecimalInteger, "", 0x8085000A, -1},
      {zHroUTF8Utils::GetDecimalInteger, "1F", 0x80850502, -1},
      {zHroUTF8Utils::GetDecimalInteger, "-1", 0x80850502, -1},
      {zHroUTF8Utils::GetHexInteger, "1f", 0, 31},
      {zHroUTF8Utils::GetHexInteger, "1F", 0, 31},
      {zHroUTF8Utils::GetHexInteger, "100000041", 0x8085000B, -1},
      {zHroUTF8Utils::GetHexInteger, "", 0x8085000A, -1},
      {zHroUTF8Utils::GetHexInteger, "1G", 0x80850503, -1},
  };
  // 4294967361 is 2^32 + 65 and would become 65 if the sum wrapped; hexadecimal 100000041 is the
  // same number. On failure `number` keeps its -1.
  for (const auto& [read, digits, result, value] : kCases) {
    int32_t number = -1;
    EXPECT_EQ(read(&number, digits), ErrorCode(result)) << digits;
    EXPECT_EQ(number, value) << digits;
  }
}

TEST(XmlUtf8Test, ResolvesOnlyCharactersOfXml) {
  char out[5] = "xxxx";
  int32_t length = -1;
  EXPECT_EQ(zHroUTF8Utils::ResolveCharRef(0x10000, out, &length), 0);
  EXPECT_EQ(length, 4);
  EXPECT_STREQ(out, "\U00010000");
  // On failure the length and the text are emptied too, so nothing is left of the character
  // resolved before.
  for (int32_t code_point : {0, 1, 0xD800, 0x110000, -1}) {
    EXPECT_EQ(zHroUTF8Utils::ResolveCharRef(code_point, out, &length), ErrorCode(0x80850500));
    EXPECT_EQ(length, 0);
    EXPECT_STREQ(out, "");
  }
}

TEST(XmlUtf8Test, KnowsTheByteOrderMark) {
  EXPECT_TRUE(kro::zHro::util::isUTF8Bom("\xEF\xBB\xBFx"));
  EXPECT_FALSE(kro::zHro::util::isUTF8Bom("\xEF\xBBx"));
  EXPECT_FALSE(kro::zHro::util::isUTF8Bom(nullptr));
}

}  // namespace
