#include "base/text.h"

#include <gtest/gtest.h>

namespace {

TEST(Text, FieldsOfAFixedSize) {
  char field[4];
  base::CopyTerminated(field, "abcdef");
  EXPECT_EQ(std::string_view(field, 4), std::string_view("abc\0", 4));
  base::CopyPadded(field, "abcdef");
  EXPECT_EQ(base::FieldText(field), "abcd");
  base::CopyPadded(field, "x");
  EXPECT_EQ(std::string_view(field, 4), std::string_view("x\0\0\0", 4));
  EXPECT_EQ(base::FieldText(field), "x");
}

TEST(Text, ComparisonWithoutCase) {
  EXPECT_TRUE(base::EqualIgnoringCase("Set-Cookie", "sET-cOOKIE"));
  EXPECT_FALSE(base::EqualIgnoringCase("a", "ab"));
  EXPECT_FALSE(base::EqualIgnoringCase("@[`{", "`{@["));
  EXPECT_FALSE(base::EqualIgnoringCase({"a\0b", 3}, {"a\0c", 3}));
  EXPECT_TRUE(base::StartsWithIgnoringCase("GZIP, br", "gzip"));
  EXPECT_FALSE(base::StartsWithIgnoringCase("gzi", "gzip"));
}

TEST(Text, LeadingWhiteSpace) {
  EXPECT_EQ(base::SkipWhiteSpace(" \t\n\v\f\ra "), "a ");
  EXPECT_EQ(base::SkipWhiteSpace("\r\n"), "");
}

TEST(Text, PartsBetweenSeparators) {
  std::string_view rest = "a..bc";
  for (const char* part : {"a", "", "bc", ""}) EXPECT_EQ(base::TakeUntil(&rest, '.'), part);
  EXPECT_EQ(rest, "");
}

}  // namespace
