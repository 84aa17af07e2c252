// Tests documents in the compact form.
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/doc.h"
#include "common_lib/xml/dom/model_tree.h"
#include "common_lib/xml/dom/node_list.h"

namespace {

using namespace std::literals;

// Gives each test an empty compact document and the number of its document node. Nodes have to be
// added in document order, since this form takes new ones only at its end.
class CompactDocTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(doc_.init(), 0);
    root_ = doc_.GetDocRoot();
  }

  zHroNode Add(zHroNode parent, std::string_view name) { return doc_.addElement(parent, name, {}); }

  // Adds the model and what is below it in document order. An ASSERT_ macro needs a function that
  // returns void and leaves only the current call, so a failure in a child doesn't end its
  // parent's loop. Callers wrap this in ASSERT_NO_FATAL_FAILURE to stop there.
  void Load(zHroNode parent, ModelNode& tree) {
    if (!tree.is_element) {
      // A text is known by its entry, and 0 is a valid entry. So failure is kNoEntry here, but 0
      // for an element.
      ASSERT_NE(doc_.addTextNode(parent, tree.name), zHroDoc::kNoEntry);
      return;
    }
    zHroAttrList attributes;
    tree.Fill(attributes);
    tree.node = doc_.addElement(parent, tree.name, attributes);
    ASSERT_NE(tree.node, 0u);
    for (const auto& child : tree.children) Load(tree.node, *child);
    // This comes after the children, once for each element, where an end tag would be.
    ASSERT_EQ(doc_.updateAttribute(), 0);
  }

  zHroDoc doc_;
  zHroNode root_ = 0;
};

TEST_F(CompactDocTest, HasTheDocumentedBytes) {
  // The sv suffix keeps the length of the literal. As a plain C string it would end at the first
  // zero byte.
  EXPECT_EQ(doc_.structure(), "\x00\x10"sv);
  EXPECT_EQ(root_, 1u);
  // There is no root element yet. 2 is the offset just past the last byte, so the node type there
  // is 0.
  EXPECT_EQ(doc_.GetRoot(), 2u);
  EXPECT_EQ(doc_.GetNodeType(2), 0);

  // <a x="1" y="2"><b/></a>
  zHroAttrList attributes;
  attributes.AddAttribute("x", "1");
  attributes.AddAttribute("y", "2");
  const zHroNode a = doc_.addElement(root_, "a", attributes);
  const zHroNode b = Add(a, "b");
  EXPECT_EQ(doc_.updateAttribute(), 0);
  // Nodes are offsets into these bytes. The first 2 bytes put `a` at 2, its own 8 put the first
  // attribute at 10, the 4 of that one put the second at 14, and 3 more put `b` at 17.
  EXPECT_EQ(doc_.structure(),
            "\x00\x10"
            "\x54\x00\x01\x00\x00\x00\x00\x08"
            "\x21\x02\x01\x00\x01\x04\x03"
            "\x04\x00\x04\x00\x00\x00\x00"sv);
  EXPECT_EQ(doc_.GetRoot(), a);
  EXPECT_EQ(doc_.GetChild(a), b);
  EXPECT_EQ(b, 17u);
  EXPECT_EQ(doc_.GetFirstAttr(a), 10u);
  EXPECT_EQ(doc_.GetNextAttr(10), 14u);
  EXPECT_EQ(doc_.GetNextAttr(14), 0u);
}

// These documents are so large that lengths and offsets take more than one byte, and some more than
// two.
TEST_F(CompactDocTest, GivesBackWhatWasLoaded) {
  for (unsigned seed = 0; seed < 100; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    // Seed 0 gives the one very large tree, with up to 10000 nodes below its root. The generator
    // gives the same numbers for the same seed, so a failure can be repeated from the traced seed.
    const std::unique_ptr<ModelNode> tree = RandomTree(random, seed == 0 ? 10000 : 100, 60);
    // This empties the document for the next tree. root_ from SetUp still fits, as the document
    // node is 1 after init.
    ASSERT_EQ(doc_.init(), 0);
    ASSERT_NO_FATAL_FAILURE(Load(root_, *tree));
    ASSERT_EQ(Write(doc_, doc_.GetRoot()), Write(*tree));
  }
}

TEST_F(CompactDocTest, TakesUpTo128Attributes) {
  for (int count = 0; count <= 128; ++count) {
    SCOPED_TRACE(count);
    ModelNode tree{true, "a"};
    for (int i = 0; i < count; ++i) {
      tree.attributes.emplace_back("name" + std::to_string(i), std::to_string(i));
    }
    // The child lies behind the attributes, so it is found only if their total size is right.
    tree.Insert(0, std::make_unique<ModelNode>(ModelNode{true, "b"}));
    ASSERT_EQ(doc_.init(), 0);
    ASSERT_NO_FATAL_FAILURE(Load(root_, tree));
    EXPECT_EQ(Write(doc_, doc_.GetRoot()), Write(tree));
  }
  zHroAttrList attributes;
  for (int i = 0; i < 129; ++i) attributes.AddAttribute(std::to_string(i), "");
  // One attribute over the limit is refused. The 0 alone doesn't tell why, so the status is
  // checked too.
  EXPECT_EQ(doc_.addElement(doc_.GetRoot(), "c", attributes), 0u);
  EXPECT_EQ(doc_.status(), zhro::kTooManyAttributes);
}

TEST_F(CompactDocTest, TextGrowsWhileItIsTheLast) {
  const zHroNode a = Add(root_, "a");
  const int32_t entry = doc_.addTextNode(a, "");
  EXPECT_EQ(entry, 0);  // 0 is the first text, not a failure
  std::string text;
  // The sums touch both sides of each limit: 0 + 1 + 238 = 239 and then 240, later 241 + 65000 +
  // 294 = 65535 and then 65536.
  for (const size_t size : {0, 1, 238, 1, 1, 65000, 294, 1, 1, 40000}) {
    const std::string more(size, static_cast<char>('a' + text.size() % 26));
    text += more;
    ASSERT_EQ(doc_.appendText(entry, more), 0);
    ASSERT_EQ(doc_.GetText(doc_.GetChild(a)), text);
    // Besides the text there are its terminating null and its length, which takes 1, 3 or 4 bytes.
    // 239 characters make 241 bytes, but 240 make 244.
    ASSERT_EQ(doc_.GetCharTableSize(), text.size() + 1 +
                                           (text.size() < 240     ? 1
                                            : text.size() < 65536 ? 3
                                                                  : 4));
  }
  const int32_t next = doc_.addTextNode(a, "next");
  // Another text follows now, so the first one can't grow any more.
  EXPECT_EQ(doc_.appendText(entry, "x"), zhro::kInvalidArgument);
  EXPECT_EQ(doc_.appendText(next, " one"), 0);
  EXPECT_STREQ(doc_.GetText(doc_.GetLastChild(a)), "next one");
}

TEST_F(CompactDocTest, KeepsDeclarationsAndConstructs) {
  const std::string doctype(300, 'd');
  EXPECT_NE(doc_.addSkippedNode(doctype, kDoctypeNode), zHroDoc::kNoEntry);
  EXPECT_NE(doc_.addSkippedNode("one", kInstructionNode), zHroDoc::kNoEntry);
  EXPECT_NE(doc_.addSkippedNode("two", kInstructionNode), zHroDoc::kNoEntry);
  const zHroNode a = Add(root_, "a");
  struct {
    int32_t type;
    int32_t entity;
    const char* text;
  } const constructs[] = {{kCDataNode, 0, "cdata"},
                          {kInstructionNode, 0, "instruction"},
                          {kEntityNode, 3, nullptr},
                          {kEntityNode, kNamedEntity, "name"},
                          {kEntityNode, kCharacterEntity, "A"}};
  for (const auto& construct : constructs) {
    // A null in the table is passed as an empty text. GetEntity gives null again for such an
    // entity.
    EXPECT_NE(doc_.addSkippedNode(a, construct.text ? construct.text : "", construct.type,
                                  construct.entity),
              zHroDoc::kNoEntry);
  }
  // This one comes after the root element. No function returns it.
  EXPECT_NE(doc_.addSkippedNode("behind", kInstructionNode), zHroDoc::kNoEntry);

  zHroNode declaration = doc_.GetXMLMeta();
  EXPECT_EQ(doc_.GetNodeType(declaration), kDoctypeNode);
  EXPECT_EQ(doc_.GetSkippedText(declaration), doctype);
  // The declarations before the root element are a chain of their own, which starts at GetXMLMeta
  // and ends with 0.
  declaration = zHroMetaNode(doc_, declaration).GetNextNode();
  EXPECT_STREQ(doc_.GetSkippedText(declaration), "one");
  declaration = zHroMetaNode(doc_, declaration).GetNextNode();
  EXPECT_EQ(zHroMetaNode(doc_, declaration).GetNodeType(), kInstructionNode);
  EXPECT_STREQ(doc_.GetSkippedText(declaration), "two");
  EXPECT_EQ(zHroMetaNode(doc_, declaration).GetNextNode(), 0u);

  EXPECT_EQ(doc_.GetRoot(), a);
  zHroNode node = doc_.GetChild(a);
  for (const auto& construct : constructs) {
    EXPECT_EQ(doc_.GetNodeType(node), construct.type);
    if (construct.type == kEntityNode) {
      EXPECT_EQ(doc_.GetEntityType(node), construct.entity);
      EXPECT_STREQ(doc_.GetEntity(node), construct.text);
      EXPECT_EQ(doc_.GetSkippedText(node), nullptr);
    } else {
      EXPECT_STREQ(doc_.GetSkippedText(node), construct.text);
      // For a node that is no entity the answer is a result code, not an entity type.
      EXPECT_EQ(doc_.GetEntityType(node), zhro::kNotCompact);
    }
    EXPECT_EQ(doc_.GetText(node), nullptr);
    node = doc_.GetSibling(node);
  }
  EXPECT_EQ(node, 0u);
}

TEST_F(CompactDocTest, OnlyGrowsAtItsEnd) {
  const zHroNode a = Add(root_, "a");
  const zHroNode b = Add(a, "b");
  const zHroNode c = Add(a, "c");
  doc_.addTextNode(c, "text");
  const std::string before(doc_.structure());
  // `c` already follows `b`, so a child of `b` would have to go into the middle of the bytes.
  EXPECT_EQ(Add(b, "d"), 0u);
  EXPECT_EQ(doc_.status(), zhro::kReadOnly);
  EXPECT_EQ(doc_.addTextNode(doc_.GetChild(c), "in a text"), zHroDoc::kNoEntry);
  EXPECT_EQ(doc_.addTextNode(root_, "beside the root"), zHroDoc::kNoEntry);
  EXPECT_EQ(doc_.structure(), before);

  // An element can get children as long as nothing follows it. "c" is the last element until "f" is
  // added after it.
  EXPECT_NE(Add(c, "e"), 0u);
  EXPECT_NE(Add(a, "f"), 0u);
  EXPECT_EQ(Add(c, "g"), 0u);
  EXPECT_EQ(Write(doc_, a), "<a><b></><c>'text'<e></></><f></></>");
}

TEST_F(CompactDocTest, FindsParents) {
  const zHroNode a = Add(root_, "a");
  const zHroNode b = Add(a, "b");
  const zHroNode c = Add(b, "c");
  const zHroNode d = Add(a, "d");
  EXPECT_EQ(doc_.GetParent(d), a);
  EXPECT_EQ(doc_.GetParent(c), b);
  EXPECT_EQ(doc_.GetParent(b), a);
  // The root element has no parent to return. That is no failure, so the status stays 0, unlike in
  // the two cases below.
  EXPECT_EQ(doc_.GetParent(a), 0u);
  EXPECT_EQ(doc_.status(), 0);
  // No node begins one byte into `c`, so the search doesn't find this number.
  EXPECT_EQ(doc_.GetParent(c + 1), 0u);
  EXPECT_EQ(doc_.status(), zhro::kNodeNotFound);
  EXPECT_EQ(doc_.GetParent(0), 0u);
  EXPECT_EQ(doc_.status(), zhro::kInvalidArgument);
}

TEST_F(CompactDocTest, RefusesWhatItsTablesCannotHold) {
  const zHroNode a = Add(root_, std::string(1100, 'n'));
  // A name of more than 1024 characters is cut, not refused. The node is valid although the status
  // is kTooLarge, so a caller who looks only at the node misses the loss.
  ASSERT_NE(a, 0u);
  EXPECT_EQ(doc_.status(), zhro::kTooLarge);
  EXPECT_EQ(doc_.GetNodeName(a), std::string(1024, 'n'));

  EXPECT_EQ(doc_.addTextNode(a, std::string(0xFFFFFF, 't')), zHroDoc::kNoEntry);
  EXPECT_EQ(doc_.status(), zhro::kTooLarge);
  EXPECT_EQ(doc_.GetCharTableSize(), 0u);

  // The number in front makes each name a new one, since equal names are stored once. Ten names of
  // 1001 characters and 55 of 1002, with the 1024 of the root, make 66144 characters before the
  // table is full.
  int added = 0;
  while (Add(a, std::to_string(added) + std::string(1000, 'n')) != 0) ++added;
  EXPECT_EQ(doc_.status(), zhro::kElementNamesFull);
  EXPECT_EQ(added, 65);
}

TEST_F(CompactDocTest, RefusesEditing) {
  const zHroNode a = Add(root_, "a");
  const zHroNode b = Add(a, "b");
  const std::string before(doc_.structure());
  const zHroAttrList attributes;
  doc_.CreateElement("c", nullptr, {});
  EXPECT_EQ(doc_.status(), zhro::kReadOnly);
  EXPECT_EQ(doc_.AddElementChild(a, "c", nullptr, {}), 0u);
  EXPECT_EQ(doc_.CreateTextNode("t"), 0u);
  EXPECT_EQ(doc_.SetText(b, "t"), zhro::kReadOnly);
  EXPECT_EQ(doc_.SetAttrValue(a, "x", "1"), zhro::kReadOnly);
  EXPECT_EQ(doc_.RemoveAttribute(a, "x"), zhro::kReadOnly);
  EXPECT_EQ(doc_.RemoveAttribute(a), zhro::kReadOnly);
  EXPECT_EQ(doc_.SetAttributeList(a, &attributes), zhro::kReadOnly);
  EXPECT_EQ(doc_.InsertNode(a, b, b), 0u);
  EXPECT_EQ(doc_.RemoveChild(b, a), 0u);
  EXPECT_EQ(doc_.status(), zhro::kReadOnly);
  // This returns nothing, so only the unchanged bytes show that it was refused.
  doc_.RecurseDelete(a);
  EXPECT_EQ(doc_.structure(), before);
}

}  // namespace
