#include "system/digest/base64.h"

#include <gtest/gtest.h>
#include <openssl/evp.h>

#include <memory>
#include <random>
#include <string>
#include <string_view>

namespace {

// The buffer has exactly the size that the header asks for, so the address sanitizer notices if
// more is needed.
std::string Encoded(const std::string& data) {
  const auto text = std::make_unique<char[]>((data.size() + 2) / 3 * 4 + 1);
  const int32_t length = kroBase64Encoder(text.get(), data.data(), data.size());
  EXPECT_EQ(text[length], '\0');
  return {text.get(), static_cast<size_t>(length)};
}

std::string Decoded(std::string_view text) {
  const auto data = std::make_unique<char[]>(text.size() / 4 * 3 + 1);
  const int32_t size = kroBase64Decoder(data.get(), text.data(), text.size());
  EXPECT_EQ(data[size], '\0');
  return {data.get(), static_cast<size_t>(size)};
}

TEST(Base64, EqualsOpensslAndComesBack) {
  std::mt19937 random;
  for (size_t size = 0; size <= 200; ++size) {
    std::string data(size, '\0');
    for (char& c : data) c = static_cast<char>(random());
    std::string expected((size + 2) / 3 * 4 + 1, '\0');
    EVP_EncodeBlock(reinterpret_cast<uint8_t*>(expected.data()),
                    reinterpret_cast<const uint8_t*>(data.data()), static_cast<int>(size));
    expected.pop_back();
    EXPECT_EQ(Encoded(data), expected);
    EXPECT_EQ(Decoded(expected), data);

    // The output may be the same memory as the input.
    expected.resize(kroBase64Decoder(expected.data(), expected.data(), expected.size()));
    EXPECT_EQ(expected, data);
  }
}

TEST(Base64, DecoderRefusesNothing) {
  const struct {
    std::string_view text;
    std::string_view data;
  } kCases[] = {
      {"YWJjZA", "abc"},  // an incomplete group
      {"YQ==YWJj", "a"},  // text after the padding
      {"YWI=YWJj", "ab"},
      {"=WJj", "\1bc"},  // padding at the front counts as 0
      // A character that isn't Base64 changes those bytes to which it would have contributed.
      {"Y*Jj", "o\362c"},
      {"YW\nJ", "a\177\311"},
  };
  for (const auto& [text, data] : kCases) EXPECT_EQ(Decoded(text), data) << text;
}

TEST(Base64, RefusesNullPointers) {
  char buffer[1];
  EXPECT_EQ(kroBase64Encoder(nullptr, "", 0), KRO_BASE64_ERROR_NULL);
  EXPECT_EQ(kroBase64Encoder(buffer, nullptr, 0), KRO_BASE64_ERROR_NULL);
  EXPECT_EQ(kroBase64Decoder(nullptr, "", 0), KRO_BASE64_ERROR_NULL);
  EXPECT_EQ(kroBase64Decoder(buffer, nullptr, 0), KRO_BASE64_ERROR_NULL);
}

}  // namespace
