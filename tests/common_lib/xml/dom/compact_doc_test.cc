// Documents as the loader builds them.
#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/dom/doc.h"

namespace {

using namespace std::literals;

TEST(CompactDoc, HasTheDocumentedBytes) {
  zHroDoc doc;
  ASSERT_EQ(doc.init(), 0);
  EXPECT_EQ(doc.structure(), "\x00\x10"sv);
  EXPECT_EQ(doc.GetDocRoot(), 1u);
  EXPECT_EQ(doc.GetRoot(), 2u);

  // <a x="1" y="2"><b/></a>
  zHroAttrList attributes;
  attributes.AddAttribute("x", "1");
  attributes.AddAttribute("y", "2");
  const zHroNode a = doc.addElement(doc.GetDocRoot(), "a", attributes);
  const zHroNode b = doc.addElement(a, "b", {});
  EXPECT_EQ(doc.updateAttribute(), 0);

  EXPECT_EQ(doc.structure(),
            "\x00\x10"
            "\x54\x00\x01\x00\x00\x00\x00\x08"
            "\x21\x02\x01\x00\x01\x04\x03"
            "\x04\x00\x04\x00\x00\x00\x00"sv);
  EXPECT_EQ(doc.GetRoot(), a);
  EXPECT_EQ(doc.GetChild(a), b);
  EXPECT_EQ(b, 17u);
  EXPECT_EQ(doc.GetFirstAttr(a), 10u);
  EXPECT_EQ(doc.GetNextAttr(10), 14u);
  EXPECT_EQ(doc.GetNextAttr(14), 0u);
  EXPECT_STREQ(doc.GetAttribute(a, "x"), "1");
  EXPECT_STREQ(doc.GetAttribute(a, "y"), "2");
  EXPECT_EQ(doc.GetAttribute(a, "z"), nullptr);
}

}  // namespace
