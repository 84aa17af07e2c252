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

}  // namespace
