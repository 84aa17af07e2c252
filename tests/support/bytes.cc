#include "support/bytes.h"

#include <gtest/gtest.h>

#include <cstring>

#include "base/hex.h"

std::vector<uint8_t> FromHex(std::string_view hex) {
  std::string digits(hex);
  std::erase(digits, ' ');
  std::vector<uint8_t> bytes(digits.size() / 2);
  EXPECT_TRUE(base::FromHex(digits, bytes)) << hex;
  return bytes;
}

std::string RandomBytes(size_t size) {
  std::string bytes(size + 8, 0);
  uint64_t word = size + 0x9e3779b97f4a7c15;
  for (char *at = bytes.data(), *end = at + size; at < end; at += 8) {
    word ^= word << 13;  // xorshift: the library's engines are slow without optimisation
    word ^= word >> 7;
    word ^= word << 17;
    memcpy(at, &word, 8);
  }
  bytes.resize(size);
  return bytes;
}
