/*
 * Checks how the name table hashes names and gives out indexes. A name is stored once, and its
 * index is the offset of its first character in the table's bytes, so it must stay the same while
 * the table grows.
 */
#include "common_lib/xml/dom/name_table.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

namespace {

using namespace std::literals;

TEST(NameTable, HashesBytesAsOneNumber) {
  EXPECT_EQ(zHroNameTable::hash(""), 0u);
  EXPECT_EQ(zHroNameTable::hash("a"), 97u);
  // 'a' is 97 and 'b' is 98, so the number is 97 * 256 + 98 = 24930, and 24930 % 211 = 32.
  EXPECT_EQ(zHroNameTable::hash("ab"), 32u);
  EXPECT_EQ(zHroNameTable::hash("id"), 183u);
  EXPECT_EQ(zHroNameTable::hash("chunk"), 96u);
  // The byte must count as 255. As a signed char it would be -1.
  EXPECT_EQ(zHroNameTable::hash("\xff"), 255u % 211);
}

TEST(NameTable, StoresEachNameOnce) {
  zHroNameTable table;
  EXPECT_EQ(table.lookNins("a"), 1);
  EXPECT_EQ(table.lookNins("b"), 4);
  // The literal is split because "\x01a" would be read as one escape.
  EXPECT_EQ(table.bytes(),
            "\x01"
            "a\0\x01"
            "b\0"sv);
  EXPECT_EQ(table.lookNins("a"), 1);
  EXPECT_EQ(table.bytes().size(), 6u);

  // Many of these names have the same beginning, and there are more of them than chains in the
  // table.
  std::map<std::string, int32_t> indexes;
  for (int i = 0; i < 2000; ++i) {
    const std::string name = "n" + std::to_string(i);
    indexes[name] = table.lookNins(name);
  }
  for (const auto& [name, index] : indexes) {
    EXPECT_EQ(table.lookNins(name), index);
    EXPECT_EQ(table.name(static_cast<uint32_t>(index)), name);
  }
}

}  // namespace
