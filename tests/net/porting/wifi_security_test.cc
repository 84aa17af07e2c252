#include "net/porting/wifi_security.h"

#include <gtest/gtest.h>

#include <bit>
#include <string>

namespace net {
namespace {

enum : int32_t { kSecurity = -1, kLength = -2, kCharacter = -3 };

std::string Times(size_t count, const std::string& part) {
  std::string text;
  while (count-- > 0) text += part;
  return text;
}

TEST(WifiSecurity, TellsGoodKeysFromBad) {
  const struct {
    int32_t security;
    std::string key;
    int32_t result;
  } kCases[] = {
      {0, "\x01 not looked at", 0},
      {-1, "12345678", kSecurity},
      {7, "12345678", kSecurity},
      {1, "", kLength},
      {1, Times(12, "a"), kLength},
      {1, " ~abc", 0},
      {1, "abcd\x7f", kCharacter},
      {1, "abcd\xe4", kCharacter},
      {1, "012345678g", kCharacter},
      {1, "-123456789", kCharacter},
      {1, "0x23456789", kCharacter},
      {2, Times(7, "a"), kLength},
      {2, Times(8, "a"), 0},
      {6, Times(63, "z"), 0},
      {6, Times(63, "a") + "z", kCharacter},
      {6, Times(65, "a"), kLength},
      {4, "1234567\x1f", kCharacter},
  };
  for (const auto& [security, key, result] : kCases) {
    platform::WifiCredentials credentials;
    EXPECT_EQ(MakeCredentials(security, key, {kSecurity, kLength, kCharacter}, &credentials),
              result)
        << security << " " << key;
  }
}

TEST(WifiSecurity, PutsKeysIntoTheDriversForm) {
  using namespace std::string_literals;
  const auto word = [](char value) { return value + "\0\0\0"s; };
  const auto wep = [&](char kind, std::string key) {
    key.resize(13);
    return word(0) + word(1) + word(kind) + word(0) + Times(4, key) + std::string(64, '\0');
  };
  const auto wpa = [&](char form, std::string key) {
    key.resize(63);
    return word(0) + word(2) + std::string(60, '\0') + key + form;
  };
  const struct {
    int32_t security;
    std::string key;
    std::string record;
  } kCases[] = {
      {0, "unused", std::string(132, '\0')},
      {1, "01aB00fF7f", wep(1, "\x01\xab\0\xff\x7f"s)},
      {1, "thirteen char", wep(2, "thirteen char")},
      {1, Times(13, "41"), wep(2, Times(13, "A"))},
      {2, Times(63, "p"), wpa(1, Times(63, "p"))},
      {6, Times(32, "c4"), wpa(2, Times(32, "\xc4"))},
  };
  for (const auto& [security, key, record] : kCases) {
    platform::WifiCredentials credentials;
    ASSERT_EQ(MakeCredentials(security, key, {kSecurity, kLength, kCharacter}, &credentials), 0);
    EXPECT_EQ(std::string(reinterpret_cast<char*>(&credentials), sizeof credentials), record)
        << key;
  }
}

TEST(WifiSecurity, ClassifiesWhatANetworkAnnounces) {
  using Bytes = std::vector<std::pair<size_t, uint8_t>>;  // by offset
  const std::pair<Bytes, int32_t> kCases[] = {
      {{{48, 0xef}, {104, 1}, {109, 8}, {110, 2}}, 0},
      {{{48, 0x10}}, 1},
      {{{48, 0x10}, {92, 1}, {97, 4}, {98, 2}}, 3},
      {{{48, 0x10}, {92, 1}, {97, 12}, {98, 2}}, 4},
      {{{48, 0x10}, {104, 1}, {109, 4}, {110, 2}, {92, 1}, {97, 8}, {98, 2}}, 5},
      {{{48, 0x10}, {104, 1}, {109, 12}, {110, 3}}, 6},
      {{{48, 0x10}, {104, 1}, {108, 2}, {109, 8}, {110, 1}}, 1},
      {{{48, 0x10}, {104, 1}, {108, 8}, {109, 8}, {110, 1}}, 7},
      {{{48, 0x10}, {92, 1}, {98, 2}}, 7},
  };
  for (const auto& [bytes, security] : kCases) {
    std::array<uint8_t, 132> record = {};
    for (const auto& [offset, byte] : bytes) record[offset] = byte;
    EXPECT_EQ(SecurityOf(std::bit_cast<platform::WifiDescription>(record)), security)
        << testing::PrintToString(bytes);
  }
}

}  // namespace
}  // namespace net
