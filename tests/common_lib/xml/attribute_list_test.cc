#include "common_lib/xml/attribute_list.h"

#include <string>

#include "common_lib/xml/result.h"
#include "xml_fixture.h"

namespace kro::Xml {
namespace {

class XmlAttributeListTest : public XmlTest {
 protected:
  XmlAttributeListTest() { EXPECT_EQ(list_.initialize(&initializer_), 0); }
  ~XmlAttributeListTest() override { list_.terminate(); }

  int32_t Add(const String& name, const String& value) { return list_.addAttribute(&name, &value); }
  static std::string Value(const AttributeList& list, const String& name) {
    return std::string(list.getAttribute(&name).getValue().view());
  }

  AttributeList list_;
};

TEST_F(XmlAttributeListTest, HoldsCopiesInTheirOrder) {
  std::string text = "idnext";
  EXPECT_EQ(Add(String(text.data(), 2), "1"), 0);
  text = "xxxxxx";
  EXPECT_EQ(Add("b", "two"), 0);
  EXPECT_EQ(Add("id", "3"), kDuplicateAttribute);
  EXPECT_EQ(Add("", "3"), kInvalidArgument);
  EXPECT_EQ(Add("c", ""), kInvalidArgument);
  EXPECT_EQ(list_.addAttribute(nullptr, nullptr), kInvalidArgument);

  ASSERT_EQ(list_.getLength(), 2u);
  EXPECT_EQ(list_.getAttribute(0u).getName().view(), "id");
  EXPECT_EQ(list_.getAttribute(1u).getValue().view(), "two");
  EXPECT_FALSE(list_.getAttribute(2u).isAvailable());
  EXPECT_EQ(Value(list_, "id"), "1");
  EXPECT_EQ(Value(list_, "i"), "");

  list_.clear();
  EXPECT_EQ(list_.getLength(), 0u);
}

TEST_F(XmlAttributeListTest, KeepsTheBeginningOfALongName) {
  EXPECT_EQ(Add(std::string(200, 'n').c_str(), "1"), 0);
  EXPECT_EQ(list_.getAttribute(0u).getName().view(), std::string(128, 'n'));
  EXPECT_EQ(Add(std::string(128, 'n').c_str(), "2"), kDuplicateAttribute);
}

TEST_F(XmlAttributeListTest, CopiesOutliveTheParsersList) {
  AttributeList copy = [] {
    zHroAttrList parsed;
    EXPECT_EQ(parsed.AddAttribute("x", "1"), 0);
    const AttributeList view(parsed);
    EXPECT_EQ(Value(view, "x"), "1");
    EXPECT_EQ(parsed.AddAttribute("y", "2"), 0);
    EXPECT_EQ(view.getLength(), 2u);
    return AttributeList(view);
  }();
  EXPECT_EQ(Value(copy, "y"), "2");
  copy.clear();
  EXPECT_EQ(copy.terminate(), 0);
}

TEST_F(XmlAttributeListTest, AttributesAreValues) {
  Attr attribute;
  const String name("name"), other("other"), none;
  EXPECT_EQ(attribute.setName(&name), kNotInitialized);
  EXPECT_EQ(attribute.initialize(&initializer_), 0);
  EXPECT_EQ(attribute.initialize(&initializer_), kAlreadyInitialized);
  EXPECT_EQ(attribute.setName(&name), 0);
  EXPECT_EQ(attribute.setValue(&name), 0);
  EXPECT_EQ(attribute.setName(&none), kInvalidArgument);

  Attr copy = attribute;
  EXPECT_EQ(copy.setName(&other), 0);
  EXPECT_EQ(attribute.getName().view(), "name");
  EXPECT_EQ(copy.getName().view(), "other");
  EXPECT_EQ(copy.getValue().view(), "name");
  copy = Attr();
  EXPECT_FALSE(copy.isAvailable());
}

}  // namespace
}  // namespace kro::Xml
