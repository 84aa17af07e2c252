/*
 * Converts IPv4 and Ethernet addresses from text to bytes and back. Read sends a text through the
 * parser it is given and prints the result again, so a single table can hold what the strict and
 * the lenient parser make of the same text. The other tests cover the size of the buffer, the
 * address family and null pointers.
 */
#include "net/libnet/address.h"

#include <string>

#include "net/libnet/started.h"

namespace {

std::string Read(int32_t (*parse)(int32_t, const char*, void*), const char* text) {
  KroNetInAddr address;
  char again[16];
  return parse(2, text, &address) == 1 ? kroNetInetNtop(2, &address, again, sizeof again) : "";
}

TEST(AddressTexts, AreReadStrictlyOrLeniently) {
  const struct {
    const char* text;
    // An empty string means that the parser refuses the text. A number wraps at 32 bits before its
    // range is checked: 4294967300 is 2^32 + 4 and passes as 4, while 256 is refused.
    const char* strict;
    // With fewer than four parts, the last one fills all bytes that are left: 65535 becomes
    // 255.255, and 65536 no longer fits into two bytes.
    const char* lenient;
  } cases[] = {
      {"192.168.0.1", "192.168.0.1", "192.168.0.1"},
      {"0.0.0.0", "0.0.0.0", "0.0.0.0"},
      {"0x7f.1", "", "127.0.0.1"},
      {"127.1", "", "127.0.0.1"},
      {"010.0.0.1", "", "8.0.0.1"},
      {"08.0.0.1", "", ""},
      {"09.0.0.1", "9.0.0.1", "9.0.0.1"},
      {"1.2.3.4 rest", "1.2.3.4", "1.2.3.4"},
      {"1.2.3.4\r", "1.2.3.4", "1.2.3.4"},
      {"1.2.3", "", "1.2.0.3"},
      {"1.2.65535", "", "1.2.255.255"},
      {"1.2.65536", "", ""},
      {"1.16777216", "", ""},
      {"0XffFFffFF", "", "255.255.255.255"},
      {"1.2.3.4294967300", "1.2.3.4", "1.2.3.4"},
      {"1.2.3.4a", "", ""},
      {"1.2.3.4.5", "", ""},
      {"1.2.3.", "", ""},
      {"1..3.4", "", ""},
      {"256.1.1.1", "", ""},
      {"1.1.1.256", "", ""},
      {" 1.2.3.4", "", ""},
      {"", "", ""},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Read(kroNetInetPton, c.text), c.strict) << c.text;
    EXPECT_EQ(Read(kroNetInetPtonEx, c.text), c.lenient) << c.text;
  }
}

TEST(AddressTexts, NeedRoomAndTheRightFamily) {
  const KroNetInAddr all = 0xffffffff;
  char text[16];
  // The text needs 16 bytes with its end, so 15 are one too few.
  EXPECT_EQ(kroNetInetNtop(2, &all, text, 15), nullptr);
  EXPECT_EQ(*kroNetErrnoLoc(), 28);
  EXPECT_EQ(kroNetInetNtop(28, &all, text, 16), nullptr);
  EXPECT_EQ(*kroNetErrnoLoc(), 47);
  EXPECT_EQ(Code(kroNetInetPton(28, "1.2.3.4", nullptr)), 0x8041012f);
  EXPECT_EQ(Code(kroNetInetPton(2, nullptr, nullptr)), 0x80410116);

  uint8_t bytes[4];
  ASSERT_EQ(kroNetInetPton(2, "1.2.3.4", bytes), 1);
  // The first number of the text is the first byte in memory.
  EXPECT_EQ(std::string(bytes, bytes + 4), "\1\2\3\4");
}

using EthernetTexts = StartedTest;

TEST_F(EthernetTexts, GoBothWays) {
  KroNetEtherAddr address;
  char text[18];
  ASSERT_EQ(kroNetEtherStrton("02-aB-Cd-00-9f-FF", &address), 0);
  // Six pairs and five colons are 17 characters, which leaves no room for the end of the string.
  EXPECT_EQ(Code(kroNetEtherNtostr(&address, text, 17)), 0x80410116);
  ASSERT_EQ(kroNetEtherNtostr(&address, text, 18), 0);
  EXPECT_STREQ(text, "02:ab:cd:00:9f:ff");
  EXPECT_EQ(Code(kroNetEtherStrton("02:ab:cd:00:9f:f", &address)), 0x80410116);
}

}  // namespace
