// Tests documents in the writable form.
#include <gtest/gtest.h>

#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/doc.h"
#include "common_lib/xml/dom/model_tree.h"
#include "common_lib/xml/dom/node_list.h"

namespace {

// Gives each test a writable document with the root element `a_`. Written starts at `a_`, so what
// lies beside the root element doesn't show in it.
class WritableDocTest : public testing::Test {
 protected:
  void SetUp() override {
    ASSERT_EQ(doc_.Initialize(true), 0);
    a_ = Add(doc_.GetDocRoot(), "a");
    ASSERT_EQ(doc_.GetRoot(), a_);
  }

  // Without a text, or with an empty one, the element gets no text node.
  zHroNode Add(zHroNode parent, std::string_view name, std::string_view text = {}) {
    return doc_.AddElementChild(parent, name, nullptr, text);
  }
  std::string Written() { return Write(doc_, a_); }

  zHroDoc doc_;
  zHroNode a_ = 0;
};

TEST_F(WritableDocTest, BuildsAndTakesApart) {
  const zHroNode b = Add(a_, "b", "x");
  const zHroNode c = Add(a_, "c");
  EXPECT_EQ(doc_.GetNodeType(a_), kWritableElement);
  EXPECT_EQ(doc_.GetNodeType(doc_.GetDocRoot()), kDocumentNode);
  EXPECT_EQ(Written(), "<a><b>'x'</><c></></>");

  const zHroNode d = doc_.CreateElement("d", nullptr, {});
  // The second argument is the sibling after which the node goes. 0 puts it in front of the
  // others.
  EXPECT_EQ(doc_.InsertNode(a_, b, d), d);  // after b
  const zHroNode text = doc_.CreateTextNode("first");
  EXPECT_EQ(doc_.InsertNode(a_, 0, text), text);
  EXPECT_EQ(Written(), "<a>'first'<b>'x'</><d></><c></></>");

  EXPECT_EQ(doc_.RemoveChild(c, a_), c);
  EXPECT_EQ(doc_.GetSibling(c), 0u);
  // `c` is already out, while `a_` still has other children. So this is a failure, unlike the last
  // removal in this test.
  EXPECT_EQ(doc_.RemoveChild(c, a_), 0u);
  EXPECT_EQ(doc_.status(), zhro::kNodeNotFound);
  // `text` is detached before InsertNode runs. As `c` is no child of `a_`, there is no place for
  // it, and `text` stays outside the tree until it is deleted below.
  EXPECT_EQ(doc_.InsertNode(a_, c, doc_.RemoveChild(text, a_)), 0u);
  EXPECT_EQ(doc_.status(), zhro::kNodeNotFound);
  doc_.RecurseDelete(text);
  doc_.RecurseDelete(c);
  // Deleting a node in its place also takes it out of its parent's children.
  doc_.RecurseDelete(b);  // still in its place
  EXPECT_EQ(Written(), "<a><d></></>");
  // `d` has no children at all, so the answer is 0 and the status stays 0.
  EXPECT_EQ(doc_.RemoveChild(b, d), 0u);  // there is nothing to remove
  EXPECT_EQ(doc_.status(), 0);
}

TEST_F(WritableDocTest, ANodeHasOnePlace) {
  const zHroNode b = Add(a_, "b");
  const zHroNode c = Add(b, "c");
  // `c` still has its place in `b`. A node must be removed before it can be inserted elsewhere.
  EXPECT_EQ(doc_.InsertNode(a_, b, c), 0u);
  EXPECT_EQ(doc_.status(), zhro::kInvalidArgument);
  doc_.RemoveChild(b, a_);
  // `b` is detached, but `c` is below it, so this would close a circle. Neither this nor the next
  // refusal spoils `b`, which can still be inserted after them.
  EXPECT_EQ(doc_.InsertNode(c, 0, b), 0u);
  EXPECT_EQ(doc_.InsertNode(b, 0, b), 0u);
  EXPECT_EQ(doc_.InsertNode(a_, 0, b), b);
  EXPECT_EQ(Written(), "<a><b><c></></></>");
}

TEST_F(WritableDocTest, FindsParentsBelowTheRoot) {
  const zHroNode b = Add(a_, "b");
  const zHroNode c = Add(b, "c");
  EXPECT_EQ(doc_.GetParent(c), b);
  EXPECT_EQ(doc_.GetParent(a_), 0u);
  EXPECT_EQ(doc_.status(), 0);
  // The search for a parent covers only the tree of the root element. A second element beside it
  // is not found, although it is in the document.
  EXPECT_EQ(doc_.GetParent(Add(doc_.GetDocRoot(), "second")), 0u);
  EXPECT_EQ(doc_.status(), zhro::kNodeNotFound);
  doc_.RemoveChild(b, a_);
  // `c` is still in `b`, but `b` is no longer below the root element, so the search can't reach
  // it.
  EXPECT_EQ(doc_.GetParent(c), 0u);
  EXPECT_EQ(doc_.status(), zhro::kNodeNotFound);
  doc_.RecurseDelete(b);
}

TEST_F(WritableDocTest, SetsTexts) {
  const zHroNode text = doc_.GetChild(Add(a_, "b", "12345"));
  const uint32_t size = doc_.GetCharTableSize();
  EXPECT_EQ(doc_.SetText(text, "abc"), 0);  // in the old one's place
  // The 3 new characters fit where the 5 old ones were, so the table doesn't grow.
  EXPECT_EQ(doc_.GetCharTableSize(), size);
  EXPECT_STREQ(doc_.GetText(text), "abc");
  const std::string longer(300, 'x');
  EXPECT_EQ(doc_.SetText(text, longer), 0);
  EXPECT_EQ(doc_.GetText(text), longer);

  // A text can't be set to an empty one. Failed calls leave the old text as it was.
  EXPECT_EQ(doc_.SetText(text, ""), zhro::kInvalidArgument);
  EXPECT_EQ(doc_.SetText(a_, "x"), zhro::kWrongNode);
  EXPECT_EQ(doc_.SetText(doc_.GetDocRoot(), "x"), zhro::kWrongNode);
  EXPECT_EQ(doc_.GetText(text), longer);
}

TEST_F(WritableDocTest, SetsAttributes) {
  EXPECT_FALSE(doc_.HasAttributes(a_));
  EXPECT_EQ(doc_.SetAttrValue(a_, "id", "12"), 0);
  EXPECT_EQ(doc_.AddAttr(a_, "x", "1"), 0);
  EXPECT_EQ(doc_.AddAttr(a_, "y", ""), 0);
  // A new value leaves the attribute at its old place in the order.
  EXPECT_EQ(doc_.SetAttrValue(a_, "id", "7"), 0);
  EXPECT_EQ(Written(), "<a id=7 x=1 y=></>");
  Add(a_, "b", std::string(300, 't'));  // the next value needs a wider index
  EXPECT_EQ(doc_.SetAttrValue(a_, "id", "1234"), 0);
  EXPECT_EQ(doc_.RemoveAttribute(a_, "x"), 0);
  // Removing an attribute that isn't there counts as success.
  EXPECT_EQ(doc_.RemoveAttribute(a_, "z"), 0);
  EXPECT_STREQ(doc_.GetAttribute(a_, "id"), "1234");
  EXPECT_EQ(doc_.GetAttribute(a_, "x"), nullptr);

  std::unique_ptr<zHroNodeList> list(doc_.GetAttributes(a_));
  ASSERT_EQ(list->GetLength(), 2u);
  EXPECT_EQ(doc_.GetNodeType(list->Item(0)), kAttributeNode);
  EXPECT_STREQ(doc_.GetAttrName(list->Item(1)), "y");
  EXPECT_EQ(doc_.GetChild(list->Item(0)), 0u);  // an attribute can't have children
  EXPECT_EQ(Add(list->Item(0), "c"), 0u);
  EXPECT_EQ(doc_.status(), zhro::kWrongNode);

  EXPECT_EQ(doc_.RemoveAttribute(a_), 0);
  EXPECT_FALSE(doc_.HasAttributes(a_));
  EXPECT_EQ(doc_.SetAttrValue(doc_.GetDocRoot(), "x", "1"), zhro::kWrongNode);
  // `{}` is a string_view without any data and is refused. The empty value of `y` above was a
  // valid one.
  EXPECT_EQ(doc_.SetAttrValue(a_, "x", {}), zhro::kInvalidArgument);
}

TEST_F(WritableDocTest, RefusesWhatDoesNotFit) {
  zHroAttrList many;
  for (int i = 0; i < 129; ++i) many.AddAttribute("a" + std::to_string(i), "");
  EXPECT_EQ(doc_.CreateElement("b", &many, {}), 0u);
  EXPECT_EQ(doc_.status(), zhro::kTooManyAttributes);

  // An element may have 128 attributes, but the entries of these take more bytes than it has room
  // for.
  zHroAttrList wide;
  for (int i = 0; i < 128; ++i) wide.AddAttribute("a" + std::to_string(i), "");
  EXPECT_EQ(doc_.AddElementChild(a_, "b", &wide, {}), 0u);
  EXPECT_EQ(doc_.status(), zhro::kTooLarge);
  doc_.SetAttrValue(a_, "x", "1");
  EXPECT_EQ(doc_.SetAttributeList(a_, &wide), zhro::kTooLarge);
  // The refused list has not replaced or changed the old attribute.
  EXPECT_EQ(Written(), "<a x=1></>");

  // `count` starts at 1 for `x`. If n1 and n2 are taken and n3 is refused, it stops at 3, the
  // number of attributes there are.
  int count = 1;
  while (doc_.SetAttrValue(a_, "n" + std::to_string(count), "") == 0) ++count;
  EXPECT_EQ(doc_.status(), zhro::kTooLarge);
  EXPECT_GT(count, 30);
  std::unique_ptr<zHroNodeList> list(doc_.GetAttributes(a_));
  EXPECT_EQ(list->GetLength(), static_cast<uint32_t>(count));

  // The name is cut to 1024 characters. The element is still made, so a valid node comes with the
  // status kTooLarge.
  const zHroNode b = Add(a_, std::string(1025, 'b'));
  EXPECT_EQ(doc_.status(), zhro::kTooLarge);
  EXPECT_EQ(doc_.GetNodeName(b), std::string(1024, 'b'));
}

// The results come in document order and include the start itself if its name fits. Names are
// compared as a whole, so "ab" doesn't find `abc`, and "*" finds every element from the start
// down.
TEST_F(WritableDocTest, FindsElementsByName) {
  const zHroNode ab = Add(a_, "ab", "text");
  const zHroNode abc = Add(ab, "abc");
  const zHroNode second = Add(abc, "ab");
  Add(doc_.GetDocRoot(), "ab");  // outside
  struct {
    zHroNode from;
    const char* name;
    std::vector<zHroNode> found;
  } const cases[] = {{a_, "ab", {ab, second}},
                     {a_, "*", {a_, ab, abc, second}},
                     {abc, "abc", {abc}},
                     {abc, "a", {}}};
  for (const auto& [from, name, found] : cases) {
    SCOPED_TRACE(name);
    std::unique_ptr<zHroNodeList> list(doc_.GetElementsByTagName(from, name));
    ASSERT_EQ(list->GetLength(), found.size());
    for (uint32_t i = 0; i < found.size(); ++i) EXPECT_EQ(list->Item(i), found[i]);
  }
  zHroNodeList* list = nullptr;
  // Only 2 of the 3 characters count, so this looks for "ab". The caller owns the list that comes
  // back.
  EXPECT_EQ(doc_.GetElementsByTagName2(a_, "abc", 2, &list), 0);  // not terminated
  EXPECT_EQ(std::unique_ptr<zHroNodeList>(list)->GetLength(), 2u);
  EXPECT_EQ(doc_.GetElementsByTagName2(a_, "abc", 0, &list), zhro::kInvalidArgument);
  EXPECT_EQ(doc_.GetElementsByTagName(0, "a"), nullptr);
}

// The texts that are given to the document here are in its own tables, which may move when they
// grow.
TEST_F(WritableDocTest, TakesTextsOutOfItself) {
  const zHroNode text = doc_.GetChild(Add(a_, "b", "0123456789"));
  doc_.SetAttrValue(a_, "name", "0123456789");
  std::string expected = "0123456789";
  // The text doubles 12 times, from 10 to 40960 characters, so the table has to grow while its own
  // text is the argument.
  for (int i = 0; i < 12; ++i) {
    const zHroNode next = doc_.CreateTextNode(doc_.GetText(text));
    EXPECT_EQ(doc_.GetText(next), expected);
    doc_.RecurseDelete(next);
    expected += expected;
    ASSERT_EQ(doc_.SetText(text, expected), 0);
    ASSERT_EQ(doc_.SetAttrValue(a_, "name", doc_.GetText(text)), 0);
    ASSERT_EQ(doc_.GetAttribute(a_, "name"), expected);
  }
  // Source and target overlap by all but 3 characters, so they must be copied in the right
  // direction.
  EXPECT_EQ(doc_.SetText(text, doc_.GetText(text) + 3), 0);  // over itself
  EXPECT_EQ(doc_.GetText(text), expected.substr(3));

  std::string name(100, 'n');
  zHroNode node = Add(a_, name);
  doc_.SetAttrValue(node, name, "1");
  for (int i = 1; i < 100; ++i) {
    // This view points into the document and may be stale after the next call that adds something.
    // It is used in one call only, as name and as text.
    const std::string_view parent = doc_.GetNodeName(node);
    node = Add(node, parent.substr(1), parent);
    ASSERT_EQ(doc_.SetAttrValue(node, doc_.GetNodeName(node), doc_.GetNodeName(node)), 0);
    name.erase(0, 1);
    ASSERT_EQ(doc_.GetNodeName(node), name);
    ASSERT_EQ(doc_.GetText(doc_.GetChild(node)), "n" + name);
    ASSERT_EQ(doc_.GetAttribute(node, name), name);
    const zHroNode attr = doc_.GetFirstAttr(node);
    // The name loses one character in each pass. In the last one it is a single character, so what
    // remains is an empty name, which is refused.
    ASSERT_EQ(doc_.SetAttrValue(node, std::string_view(doc_.GetAttrName(attr)).substr(1), "-"),
              name.size() > 1 ? 0 : zhro::kInvalidArgument);
  }
}

// Makes random changes to a document, and the same ones to a model of it.
class Editor {
 public:
  Editor(zHroDoc& doc, ModelNode& root, Random& random) : doc_(doc), root_(root), random_(random) {}

  // Picks one node and makes one change. The list of nodes is collected anew, as the step before
  // may have moved or freed some. It contains at least the root, so Below never gets a limit of 0
  // here.
  void Step() {
    std::vector<ModelNode*> nodes;
    Collect(root_, nodes);
    ModelNode& node = *nodes[Below(random_, nodes.size())];
    const std::string text = RandomText(random_);
    if (!node.is_element) {
      // RandomText gives at least one character, which matters because SetText refuses an empty
      // text.
      node.name = text;
      EXPECT_EQ(doc_.SetText(node.node, text), 0);
      return;
    }
    switch (Below(random_, 6)) {
      case 0: {
        const bool with_text = Below(random_, 2) == 0;
        ModelNode& child =
            node.Insert(node.children.size(), std::make_unique<ModelNode>(ModelNode{true, text}));
        child.node =
            doc_.AddElementChild(node.node, text, nullptr, with_text ? text : std::string_view());
        if (with_text) {
          // The document made the text node itself, so its number has to be fetched for the model.
          child.Insert(0, std::make_unique<ModelNode>(ModelNode{false, text})).node =
              doc_.GetChild(child.node);
        }
        break;
      }
      case 1:
        return InsertSomewhere(node, std::make_unique<ModelNode>(ModelNode{false, text}),
                               doc_.CreateTextNode(text));
      case 2:
        // With only 20 names, values are often replaced, and an element stays well below the
        // number of attributes for which it has room.
        return SetAttribute(node, "a" + std::to_string(Below(random_, 20)), text);
      case 3: {
        const std::string name = "a" + std::to_string(Below(random_, 20));
        std::erase_if(node.attributes, [&](const auto& attr) { return attr.first == name; });
        EXPECT_EQ(doc_.RemoveAttribute(node.node, name), 0);
        break;
      }
      default:
        // The check is needed because Below divides by its limit.
        if (!node.children.empty()) MoveOrDelete(node, Below(random_, node.children.size()));
    }
  }

 private:
  static void Collect(ModelNode& node, std::vector<ModelNode*>& nodes) {
    nodes.push_back(&node);
    for (const auto& child : node.children) Collect(*child, nodes);
  }

  // A known name keeps its position and a new one goes to the end, as in the document. Written
  // would differ if the order did.
  void SetAttribute(ModelNode& node, const std::string& name, const std::string& value) {
    EXPECT_EQ(doc_.SetAttrValue(node.node, name, value), 0);
    for (auto& [its_name, its_value] : node.attributes) {
      if (its_name == name) {
        its_value = value;
        return;
      }
    }
    node.attributes.emplace_back(name, value);
  }

  void InsertSomewhere(ModelNode& parent, std::unique_ptr<ModelNode> child, zHroNode node) {
    child->node = node;
    // With 3 children the position is from 0 to 3. 0 means in front, which the document takes as
    // 0, and 3 means behind the third child.
    const size_t position = Below(random_, parent.children.size() + 1);
    const zHroNode before = position > 0 ? parent.children[position - 1]->node : 0;
    EXPECT_EQ(doc_.InsertNode(parent.node, before, node), node);
    parent.Insert(position, std::move(child));
  }

  // Detaches a child in both trees and then deletes it in one case of four. Otherwise it becomes a
  // child of the root, which can't be inside the detached part, so no circle can arise.
  void MoveOrDelete(ModelNode& parent, size_t position) {
    std::unique_ptr<ModelNode> child = std::move(parent.children[position]);
    parent.children.erase(parent.children.begin() + static_cast<ptrdiff_t>(position));
    EXPECT_EQ(doc_.RemoveChild(child->node, parent.node), child->node);
    if (Below(random_, 4) == 0) {
      doc_.RecurseDelete(child->node);
    } else {
      // The number is read first, because `child` may already be empty when the other arguments of
      // the call are evaluated.
      const zHroNode node = child->node;
      InsertSomewhere(root_, std::move(child), node);
    }
  }

  zHroDoc& doc_;
  ModelNode& root_;
  Random& random_;
};

TEST_F(WritableDocTest, ChangesLikeAModel) {
  for (unsigned seed = 0; seed < 50; ++seed) {
    SCOPED_TRACE(seed);
    Random random(seed);
    ASSERT_EQ(doc_.Initialize(true), 0);
    ModelNode model{true, "a"};
    // The member is set too, since Written starts from it and Initialize has made a new document.
    model.node = a_ = Add(doc_.GetDocRoot(), "a");
    Editor editor(doc_, model, random);
    for (int step = 0; step < 300; ++step) {
      editor.Step();
      // Comparing after each step names the first change that went wrong, not just the seed.
      ASSERT_EQ(Written(), Write(model)) << "step " << step;
    }
  }
}

}  // namespace
