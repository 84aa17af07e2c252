#include <gtest/gtest.h>

#include <optional>
#include <string>
#include <vector>

#include "base/base64.h"
#include "base/byte_writer.h"
#include "base/hex.h"
#include "base/number.h"
#include "base/percent.h"

namespace base {
namespace {

TEST(ByteWriter, WritesAWholeRecordOrSaysThatItHadNoRoom) {
  const auto record = [](ByteWriter& out) {
    out.Big<uint16_t>(0x0102);
    out.Little<uint32_t>(0x03040506);
    out.Text("a", std::string("b"));
    out.Decimal(-7);
    out.Zeros(1);
  };
  std::vector<uint8_t> whole;
  WriteAll(whole, record);
  EXPECT_EQ(ToHex(whole), "01020605040361622d3700");
  for (size_t room = 0; room < whole.size(); ++room) {
    std::vector<uint8_t> buffer(whole.size(), 0xee);
    ByteWriter out{std::span(buffer).first(room)};
    record(out);
    EXPECT_FALSE(out.ok());
    EXPECT_EQ(out.size(), whole.size());
    EXPECT_EQ(ToHex(std::span(buffer).subspan(room)), std::string(2 * (whole.size() - room), 'e'));
  }
}

std::optional<std::string> Decoded(bool (*decode)(ByteWriter&, std::string_view),
                                   const char* text) {
  std::string bytes;
  bool good = false;
  WriteAll(bytes, [&](ByteWriter& out) { good = decode(out, text); });
  return good ? std::optional(bytes) : std::nullopt;
}

TEST(Encodings, TellDamagedTextFromWhole) {
  EXPECT_EQ(Decoded(WriteBase64Decoded, "Zm9vYg=="), "foob");
  for (const char* text : {"Zm9vY", "Zg==Zg==", "Z=g=", "Zg=x", "====",
                           "Zm\xff"
                           "v"}) {
    EXPECT_EQ(Decoded(WriteBase64Decoded, text), std::nullopt) << text;
  }
  EXPECT_EQ(Decoded(WritePercentDecoded, "a%2fb+%C3"), "a/b+\xc3");
  for (const char* text : {"%", "a%2", "%g0"}) {
    EXPECT_EQ(Decoded(WritePercentDecoded, text), std::nullopt) << text;
  }
  EXPECT_EQ(ParseNumber<int32_t>("-2147483648"), INT32_MIN);
  for (const char* text : {"", "2147483648", " 1", "1x"}) {
    EXPECT_EQ(ParseNumber<int32_t>(text), std::nullopt) << text;
  }
}

}  // namespace
}  // namespace base
