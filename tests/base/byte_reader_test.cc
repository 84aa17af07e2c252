#include "base/byte_reader.h"

#include <gtest/gtest.h>

namespace {

TEST(ByteReader, ReadsNumbersAndBlocks) {
  const uint8_t bytes[] = {0x12, 0x34, 0x56, 0x78, 0x9a, 0xbc, 0xff, 0xfe};
  base::ByteReader reader(bytes);
  EXPECT_EQ(reader.Big<uint16_t>(), 0x1234);
  EXPECT_EQ(reader.Little<uint32_t>(), 0xbc9a7856u);
  EXPECT_EQ(reader.Block(2)[1], 0xfe);
  EXPECT_EQ(reader.left(), 0u);
  EXPECT_TRUE(reader.ok());
}

TEST(ByteReader, GivesZerosPastTheEndAndRemembers) {
  const uint8_t bytes[] = {1, 2, 3};
  base::ByteReader reader(bytes);
  EXPECT_EQ(reader.Big<uint32_t>(), 0u);
  EXPECT_FALSE(reader.ok());
  // After a number that is cut off, its remaining bytes must not be read as the next one.
  EXPECT_EQ(reader.Big<uint8_t>(), 0u);
  EXPECT_TRUE(reader.Block(1).empty());
}

}  // namespace
