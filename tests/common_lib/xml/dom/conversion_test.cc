// Tests how documents are converted and imported, and what both forms have in common.
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <memory>
#include <string>
#include <string_view>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/doc.h"
#include "common_lib/xml/dom/model_tree.h"
#include "common_lib/xml/dom/node_list.h"

namespace {

// Builds <a x="1" y="2"><b>text</b><c x="1" y="2"/></a>. Returns false if there is no memory.
bool Build(zHroDoc& doc, bool compact) {
  zHroAttrList attributes;
  if (attributes.AddAttribute("x", "1") != 0 || attributes.AddAttribute("y", "2") != 0)
    return false;
  // The writable form takes the text together with its element. The compact form below needs a
  // call for each node, in document order.
  if (!compact) {
    if (doc.Initialize(true) != 0) return false;
    const zHroNode a = doc.AddElementChild(doc.GetDocRoot(), "a", &attributes, {});
    return a != 0 && doc.AddElementChild(a, "b", nullptr, "text") != 0 &&
           doc.AddElementChild(a, "c", &attributes, {}) != 0;
  }
  // The doctype comes before the root element, so Written, which starts at the root, doesn't show
  // it.
  if (doc.init() != 0 || doc.addSkippedNode("doctype", kDoctypeNode) == zHroDoc::kNoEntry) {
    return false;
  }
  const zHroNode a = doc.addElement(doc.GetDocRoot(), "a", attributes);
  const zHroNode b = a == 0 ? 0 : doc.addElement(a, "b", {});
  // `b` is also 0 if `a` failed, so this one check covers both.
  if (b == 0 || doc.addTextNode(b, "text") == zHroDoc::kNoEntry) return false;
  return doc.addElement(a, "c", attributes) != 0 && doc.updateAttribute() == 0;
}

// This is how Write puts it: values without quotes, texts in single quotes and end tags without
// names.
constexpr char kBuilt[] = "<a x=1 y=2><b>'text'</><c x=1 y=2></></>";

std::string Written(zHroDoc& doc) { return Write(doc, doc.GetRoot()); }

TEST(Conversion, MakesACompactDocumentWritable) {
  zHroDoc doc;
  ASSERT_TRUE(Build(doc, true));
  const zHroNode a = doc.GetRoot();
  // `a` is still open at its end, so these three go behind `c`. They are taken off again below,
  // last one first, to get back to kBuilt.
  doc.addSkippedNode(a, "cdata", kCDataNode, 0);
  doc.addSkippedNode(a, "entity", kEntityNode, kNamedEntity);
  doc.addSkippedNode(a, "", kEntityNode, 2);
  // The conversion drops the compact bytes. From here on nodes are asked for anew, and none from
  // before is used.
  const zHroNode document = doc.SetWritable();
  EXPECT_NE(document, 0u);
  EXPECT_EQ(document, doc.GetDocRoot());
  EXPECT_FALSE(doc.is_read_only());
  EXPECT_EQ(doc.structure(), "");
  // A second call has nothing to convert. It returns 0, and only the status tells this from a
  // failure.
  EXPECT_EQ(doc.SetWritable(), 0u);
  EXPECT_EQ(doc.status(), 0);

  zHroNode node = doc.GetLastChild(doc.GetRoot());
  EXPECT_EQ(doc.GetEntityType(node), 2);
  // This node is detached before it is deleted. The two after it are deleted in their places,
  // which has to unlink them as well.
  EXPECT_EQ(doc.RemoveChild(node, doc.GetRoot()), node);
  doc.RecurseDelete(node);
  node = doc.GetLastChild(doc.GetRoot());
  EXPECT_STREQ(doc.GetEntity(node), "entity");
  doc.RecurseDelete(node);
  node = doc.GetLastChild(doc.GetRoot());
  EXPECT_STREQ(doc.GetSkippedText(node), "cdata");
  doc.RecurseDelete(node);
  EXPECT_EQ(Written(doc), kBuilt);
  EXPECT_EQ(doc.SetAttrValue(doc.GetRoot(), "x", "longer"), 0);
  EXPECT_STREQ(doc.GetAttribute(doc.GetRoot(), "x"), "longer");

  zHroDoc empty;
  ASSERT_EQ(empty.init(), 0);
  // The document node exists even without a root element, so success is not 0 here while GetRoot
  // is.
  EXPECT_NE(empty.SetWritable(), 0u);
  EXPECT_EQ(empty.GetRoot(), 0u);
}

TEST(Conversion, ImportsNodesFromEitherForm) {
  for (const bool compact : {false, true}) {
    zHroDoc source;
    zHroDoc doc;
    ASSERT_TRUE(Build(source, compact));
    ASSERT_TRUE(Build(doc, false));
    const zHroNode a = doc.GetRoot();
    const zHroNode b = doc.GetChild(a);
    // The copy goes behind the node in the second argument, or to the front if that is 0. The
    // return value is the parent, not the copy.
    EXPECT_EQ(doc.ImportNode(a, b, source, source.GetChild(source.GetRoot())), a);
    EXPECT_EQ(doc.ImportNode(b, 0, source, source.GetRoot()), b);
    EXPECT_EQ(doc.ImportNode(a, 0, doc, doc.GetLastChild(a)), a);  // from itself
    // From left to right: `c` copied from this document, the old `b` with the whole source in
    // front of its text, the copied `b`, and the old `c`.
    EXPECT_EQ(Written(doc), "<a x=1 y=2><c x=1 y=2></><b>" + std::string(kBuilt) +
                                "'text'</><b>'text'</><c x=1 y=2></></>");
    EXPECT_EQ(doc.ImportNode(a, a, source, source.GetRoot()), 0u);  // `a` is not its own child
    EXPECT_EQ(doc.ImportNode(a, 0, source, source.GetDocRoot()), 0u);
    EXPECT_EQ(doc.ImportNode(a, 0, source, 0), 0u);
    EXPECT_EQ(doc.status(), zhro::kInvalidArgument);
  }
}

TEST(Conversion, ImportsAParent) {
  for (const bool compact : {false, true}) {
    zHroDoc source;
    ASSERT_EQ(source.Initialize(true), 0);
    const zHroNode top = source.AddElementChild(source.GetDocRoot(), "top", nullptr, {});
    const zHroNode inner = source.AddElementChild(top, "inner", nullptr, {});
    source.SetAttrValue(inner, "z", "3");
    zHroDoc doc;
    ASSERT_TRUE(Build(doc, compact));
    // A copy of `top` and `inner` is put around the old root element, which ends up inside
    // `inner`. The document keeps its form.
    EXPECT_EQ(doc.ImportParent(source, top), 0);
    EXPECT_EQ(Written(doc), "<top><inner z=3>" + std::string(kBuilt) + "</></>");
    EXPECT_EQ(doc.is_read_only(), compact);
    EXPECT_EQ(doc.ImportParent(source, 0), zhro::kInvalidArgument);
    // Building the source anew makes it compact. A parent can be taken only from a writable
    // document, whatever the form of the target.
    ASSERT_TRUE(Build(source, true));
    EXPECT_EQ(doc.ImportParent(source, source.GetRoot()), zhro::kReadOnly);
  }
}

// The tree is so deep that a function which calls itself for each level would overflow the stack.
TEST(Conversion, WalksDeepTreesWithoutRecursion) {
  // Write can't check this tree, as it calls itself for each level.
  constexpr uint32_t kDepth = 200'000;
  zHroDoc doc;
  ASSERT_EQ(doc.init(), 0);
  zHroNode node = doc.GetDocRoot();
  for (uint32_t i = 0; i < kDepth; ++i) {
    node = doc.addElement(node, "a", {});
    ASSERT_NE(node, 0u);
  }
  // The first pass looks at the compact form and then converts it. The second looks at the
  // writable form, where the last call changes nothing.
  for (int form = 0; form < 2; ++form) {
    std::unique_ptr<zHroNodeList> list(doc.GetElementsByTagName(doc.GetRoot(), "a"));
    // The list includes the element at which the search starts, so its length is the full depth.
    ASSERT_EQ(list->GetLength(), kDepth);
    EXPECT_EQ(doc.GetParent(list->Item(kDepth - 1)), list->Item(kDepth - 2));
    doc.SetWritable();
  }
  EXPECT_FALSE(doc.is_read_only());
}

// Has memory for `left` more blocks, and then for none.
class ScarceAllocator : public kro::zHro::MemAllocator {
 public:
  void* Malloc(size_t size, void*) override {
    if (left == 0) return nullptr;
    --left;
    ++outstanding;
    return malloc(size);
  }
  // Each call counts one down, so `outstanding` is 0 at the end only if each block came back
  // exactly once.
  void Free(void* memory, void*) override {
    --outstanding;
    free(memory);
  }

  int left = 0;
  int outstanding = 0;
};

TEST(Conversion, SurvivesEveryMissingBlock) {
  ScarceAllocator allocator;
  // This limits only what the library takes through its allocator. The strings of the test itself
  // don't count.
  kro::zHro::SetAllocator(&allocator, nullptr);
  for (const bool compact : {false, true}) {
    bool done = false;
    // Each round allows one block more, so every allocation on the way is the one that fails in
    // some round. It ends with the first round that has enough.
    for (int blocks = 0; !done; ++blocks) {
      ASSERT_LT(blocks, 1000);
      SCOPED_TRACE(blocks);
      allocator.left = blocks;
      {
        // Both documents share the blocks and are destroyed at the end of this scope, before the
        // blocks are counted.
        zHroDoc doc;
        zHroDoc parent;
        // The chain stops at the first failure, and the documents are then destroyed half built. A
        // compact document has to be converted before its attribute can be set.
        done = Build(doc, compact) && Build(parent, false) &&
               doc.ImportParent(parent, parent.GetRoot()) == 0 &&
               (!compact || doc.SetWritable() != 0) &&
               doc.SetAttrValue(doc.GetRoot(), "x", std::string(9000, 't')) == 0;
        if (done) {
          // The result holds both built trees, and one value of 1 character became 9000. With 40
          // characters in kBuilt that is 80 + 9000 - 1 = 9079.
          EXPECT_EQ(Written(doc).size(), 2 * strlen(kBuilt) + 9000 - 1);
        }
      }
      ASSERT_EQ(allocator.outstanding, 0);
    }
  }
  // The allocator is a local variable, so the library must let go of it before later tests
  // allocate.
  kro::zHro::SetAllocator(nullptr, nullptr);
}

TEST(ConversionTest, KeepsLongAttributeNamesApart) {
  // The names differ only in their 129th character, so a conversion that cut them at 128 would
  // make them the same.
  const std::string stem(128, 'n');
  zHroAttrList attributes;
  ASSERT_EQ(attributes.AddAttribute(stem + "1", "a"), 0);
  ASSERT_EQ(attributes.AddAttribute(stem + "2", "b"), 0);
  zHroDoc doc;
  ASSERT_EQ(doc.init(), 0);
  ASSERT_NE(doc.addElement(doc.GetDocRoot(), "e", attributes), 0u);
  ASSERT_EQ(doc.updateAttribute(), 0);
  ASSERT_NE(doc.SetWritable(), 0u);
  const zHroNode first = doc.GetFirstAttr(doc.GetRoot());
  EXPECT_EQ(doc.GetAttrName(first), stem + "1");
  EXPECT_EQ(doc.GetAttrName(doc.GetNextAttr(first)), stem + "2");
}

}  // namespace
