/*
 * Builds, edits, queries and writes documents through the public Document class. The fixture
 * starts a document with the initializer of XmlTest and terminates it at the end; its small
 * helpers turn references into the pointers that the interface takes. Trees are checked mainly by
 * their serialized text. Functions that return a NodeId can't return an error code, so the reason
 * for a failure is read with getStatus. The last test runs a whole sequence of loading and
 * building while memory fails.
 */
#include "common_lib/xml/document.h"

#include <string>

#include "common_lib/xml/document_loader.h"
#include "common_lib/xml/node_list.h"
#include "common_lib/xml/result.h"
#include "xml_fixture.h"
#include "xmllint.h"

namespace kro::Xml::Dom {
namespace {

class XmlDocumentTest : public XmlTest {
 protected:
  XmlDocumentTest() { EXPECT_EQ(document_.initialize(&initializer_), 0); }
  ~XmlDocumentTest() override { document_.terminate(); }

  // An empty text, the default, adds nothing to the output: the element is written as <b/>.
  NodeId Add(NodeId parent, const String& name, const String& text = {}) {
    return document_.addElementChild(parent, &name, nullptr, &text);
  }
  int32_t Set(NodeId node, const String& name, const String& value) {
    return document_.setAttribute(node, &name, &value);
  }
  std::string_view Get(NodeId node, const String& name) {
    return document_.getAttribute(node, &name).view();
  }
  std::string Serialized(bool declaration = false) {
    const SerializeParameter parameter = {.declaration = declaration};
    String text;
    EXPECT_EQ(document_.serialize(&parameter, &text), 0);
    // The length doesn't count the zero byte that follows the text.
    EXPECT_EQ(text.data[text.length], '\0');
    return std::string(text.view());
  }

  Document document_;
};

TEST_F(XmlDocumentTest, IsBuiltAndWritten) {
  EXPECT_EQ(Serialized(), "");
  EXPECT_EQ(Serialized(true), "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n");

  const String a("a"), x("x"), one("1"), hi("hi");
  AttributeList attributes;
  ASSERT_EQ(attributes.initialize(&initializer_), 0);
  ASSERT_EQ(attributes.addAttribute(&x, &one), 0);
  const NodeId root = document_.addElementChild(document_.getDocRoot(), &a, &attributes, nullptr);
  EXPECT_EQ(document_.getRoot(), root);
  EXPECT_EQ(Set(Add(root, "b"), "y", "2"), 0);
  // insertNode puts the new node behind its second argument, so "hi" comes after <b>, the last
  // child at this time.
  document_.insertNode(root, document_.getLastChild(root), document_.createTextNode(&hi));
  Add(root, "c", "t");
  EXPECT_EQ(document_.getStatus(), 0);

  const std::string text = Serialized(true);
  EXPECT_EQ(text,
            "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n"
            "<a x=\"1\"><b y=\"2\"/>hi<c>t</c></a>");
  // The declaration with its line break takes 39 bytes and the elements take 33.
  EXPECT_EQ(text.size(), 72u);
  EXPECT_EQ(Canonical(text), "<a x=\"1\"><b y=\"2\"></b>hi<c>t</c></a>");
  // Writing must not change the document, so a second run gives the same text.
  EXPECT_EQ(Serialized(true), text);
}

// Writes documents of many lengths, because mistakes are likely where the output has to grow.
TEST_F(XmlDocumentTest, WritesEveryByteWhateverTheLength) {
  const NodeId root = Add(document_.getDocRoot(), "root");
  std::string expected = "<root>";
  for (size_t n = 1; n <= 600; ++n) {
    // The three lengths repeat after 61, 97 and 31 steps, so they meet in ever new combinations.
    // For n = 3 the name has 22 bytes, the text 39 and the value 15.
    const std::string name(1 + n * 7 % 61, 'n');
    const std::string text(n * 13 % 97, 't');
    const std::string value(n * 5 % 31, 'v');
    const NodeId child = Add(root, name.c_str(), text.c_str());
    expected += "<" + name;
    if (n % 3 == 0) {
      EXPECT_EQ(Set(child, "a", value.c_str()), 0);
      expected += " a=\"" + value + "\"";
    }
    // At n = 97 the text is empty, and the short form is expected.
    expected += text.empty() ? "/>" : ">" + text + "</" + name + ">";
    // Serializes after each added child, so the output ends at 600 different lengths.
    ASSERT_EQ(Serialized(), expected + "</root>");
  }
}

TEST_F(XmlDocumentTest, DeepAndLongTreesNeedNoStack) {
  constexpr int kLevels = 200000;
  NodeId node = document_.getDocRoot();
  for (int i = 0; i < kLevels; ++i) node = Add(node, "d");
  const std::string text = Serialized();
  // Each level takes 7 bytes for <d> and </d>, except the innermost, which is <d/> with 4. That
  // makes 7 * (kLevels - 1) + 4.
  EXPECT_EQ(text.size(), kLevels * 7 - 3u);
  EXPECT_EQ(text.substr(text.size() - 8), "</d></d>");
}

// The names and texts that are given here are only the beginnings of longer texts.
TEST_F(XmlDocumentTest, TakesViewsAtTheirLength) {
  const NodeId root = Add(document_.getDocRoot(), String("abc", 2), String("textual", 4));
  EXPECT_EQ(document_.getNodeName(root).view(), "ab");
  EXPECT_EQ(Set(root, String("idle", 2), String("123", 1)), 0);
  EXPECT_EQ(Get(root, String("idle", 2)), "1");
  // The attribute is called "id". The longer "idle" must not find it, although both views began in
  // the same literal.
  EXPECT_EQ(Get(root, "idle"), "");
  EXPECT_EQ(Serialized(), "<ab id=\"1\">text</ab>");
  const String id("idle", 2);
  EXPECT_EQ(document_.removeAttribute(root, &id), 0);
  EXPECT_FALSE(document_.hasAttributes(root));
}

TEST_F(XmlDocumentTest, IsEdited) {
  const NodeId root = Add(document_.getDocRoot(), "r");
  const NodeId b = Add(root, "b");
  Add(root, "c", "old");
  const String a("a"), d("d"), text("new");
  document_.insertNode(root, b, document_.createElement(&d, nullptr, nullptr));
  // Without a node to follow, the new one becomes the first child.
  document_.insertNode(root, invalidNodeId, document_.createElement(&a, nullptr, nullptr));
  EXPECT_EQ(Serialized(), "<r><a/><b/><d/><c>old</c></r>");

  EXPECT_EQ(document_.getParent(b), root);
  // The top element reports no parent, although it was added below getDocRoot().
  EXPECT_EQ(document_.getParent(root), invalidNodeId);
  // The text belongs to a node of its own below <c>, so setText gets that child and not the
  // element.
  EXPECT_EQ(document_.setText(document_.getFirstChild(document_.getLastChild(root)), &text), 0);
  // removeChild takes the child first and then the parent. It only detaches the node;
  // recurseDelete then deletes it with what is below it.
  EXPECT_EQ(document_.removeChild(b, root), b);
  EXPECT_EQ(document_.recurseDelete(b), 0);
  EXPECT_EQ(Serialized(), "<r><a/><d/><c>new</c></r>");
}

TEST_F(XmlDocumentTest, FailuresHaveNoNodeAndAReason) {
  const NodeId root = Add(document_.getDocRoot(), "r");
  EXPECT_EQ(Add(root, ""), 0);
  const NodeId orphan = Add(invalidNodeId, "a");
  EXPECT_EQ(orphan.node, 0u);
  EXPECT_EQ(document_.getStatus(), kInvalidArgument);
  // The status keeps the failure until it is reset.
  document_.resetStatus();
  EXPECT_EQ(document_.getStatus(), 0);
  EXPECT_EQ(document_.setText(document_.getDocRoot(), nullptr), kInvalidArgument);
  EXPECT_EQ(document_.setAttribute(root, nullptr, nullptr), kInvalidArgument);
  EXPECT_EQ(document_.serialize(nullptr, nullptr), kInvalidArgument);
}

TEST_F(XmlDocumentTest, QueriesFillLists) {
  const NodeId root = Add(document_.getDocRoot(), "r");
  const NodeId first = Add(root, "ab");
  const NodeId second = Add(root, "abc");
  const NodeId inner = Add(second, "ab");
  Set(root, "x", "1");

  NodeList list;
  // A list can't be set up on its own; the queries of a document fill it.
  EXPECT_EQ(list.initialize(&initializer_), kNotSupported);
  ASSERT_EQ(document_.getChildNodes(root, &list), 0);
  ASSERT_EQ(list.getLength(), 2u);
  EXPECT_EQ(list[0], first);
  EXPECT_EQ(list[2], invalidNodeId);
  const String abc("abcd", 3), ab("abc", 2), none;
  EXPECT_EQ(list.findItem(&abc), second);
  // The list holds direct children only, and `inner` is one level deeper.
  EXPECT_EQ(list.findItem(inner), invalidNodeId);
  // A copy of a list starts empty.
  EXPECT_EQ(NodeList(list).getLength(), 0u);

  ASSERT_EQ(document_.getElementsByTagName(root, &ab, &list), 0);
  // This query goes through all levels, so it finds `first` and `inner`. "abc" isn't a match for
  // "ab".
  ASSERT_EQ(list.getLength(), 2u);
  EXPECT_EQ(list.item(1), inner);
  EXPECT_EQ(document_.getElementsByTagName(root, &none, &list), kInvalidArgument);

  ASSERT_EQ(document_.getAttributes(root, &list), 0);
  ASSERT_EQ(list.getLength(), 1u);
  // Attributes come back as node ids too, but their names and values have functions of their own.
  EXPECT_EQ(document_.getAttrName(list[0]).view(), "x");
  EXPECT_EQ(document_.getAttrValue(list[0]).view(), "1");
}

TEST_F(XmlDocumentTest, CopiesWorkOnTheSameDocument) {
  {
    Document copy = document_;
    const String name("a");
    copy.addElementChild(copy.getDocRoot(), &name, nullptr, nullptr);
    document_ = copy;
    // Assigning an empty Document doesn't detach the copy, which stays usable.
    copy = Document();
    EXPECT_TRUE(copy.isAvailable());
  }
  EXPECT_EQ(Serialized(), "<a/>");
  // The copy is gone here. The tree must have survived it and must name `document_` as its owner.
  EXPECT_EQ(document_.getRoot().document->owner(), &document_);
}

// A Document that was never initialized must answer each call with an error or an empty value and
// not reach for a tree. Even terminate reports that there is nothing to end.
TEST(XmlEmptyDocumentTest, AnswersWithoutADocument) {
  Document document;
  String text;
  EXPECT_EQ(document.initialize(nullptr), kNotInitialized);
  EXPECT_EQ(document.getDocRoot(), invalidNodeId);
  EXPECT_EQ(document.addElementChild(invalidNodeId, &text, nullptr, nullptr), invalidNodeId);
  EXPECT_EQ(document.getNodeType(invalidNodeId), -1);
  EXPECT_EQ(document.getNodeName(invalidNodeId).data, nullptr);
  EXPECT_EQ(document.getStatus(), kNotInitialized);
  EXPECT_EQ(document.serialize(nullptr, &text), kNotInitialized);
  EXPECT_TRUE(document.isReadOnly());
  EXPECT_EQ(document.terminate(), kNotInitialized);
}

// Loads a document, builds another one and writes it. Returns the first result that is not 0.
int32_t LoadAndBuild(const InitParameter& parameter) {
  // Declared first and so destroyed last, after the objects that are made with it.
  Initializer initializer;
  int32_t result = initializer.initialize(&parameter);
  if (result != 0) return result;

  std::unique_ptr<zHroDoc> loaded;
  result = zHUtils::GetDocumentFromBuffer("<a x='1'>t<b><![CDATA[c]]></b></a>", loaded);
  // The loader uses the codes of the other interface, so they are translated before they are
  // returned.
  if (result != 0) return zHResultToResultType(result);

  const String x("x"), text("text");
  AttributeList attributes;
  result = attributes.initialize(&initializer);
  if (result == 0) result = attributes.addAttribute(&x, &x);
  if (result != 0) return result;

  Document document;
  result = document.initialize(&initializer);
  if (result != 0) return result;
  NodeId node = document.getDocRoot();
  for (int i = 0; i < 100; ++i) {
    node = document.addElementChild(node, &x, &attributes, &text);
    // The returned id doesn't tell why a node is missing. Stopping here also keeps the loop from
    // building on an invalid parent.
    if (document.getStatus() != 0) return document.getStatus();
  }
  result = document.setAttribute(node, &text, &text);
  String written;
  if (result == 0) result = document.serialize(nullptr, &written);
  // One element takes 17 bytes, and the last attribute, text="text" with the space before it, adds
  // 12: 1712 in all. After a failure the string must still be empty.
  EXPECT_EQ(written.length, result == 0 ? 100 * strlen("<x x=\"x\">text</x>") + 12 : 0);
  return result;
}

TEST(XmlDocumentMemoryTest, SurvivesEveryFailingAllocation) {
  WithEveryFailingAllocation([](WatchedAllocator& allocator) {
    const int32_t result = LoadAndBuild(allocator.parameter());
    // Initializer::initialize returns the last of these codes if there is no memory.
    EXPECT_TRUE(result == 0 || result == kOutOfMemory || result == base::ErrorCode(0x80851000))
        << std::hex << result;
    // Tells the helper whether this run got through without a failure.
    return result == 0;
  });
}

}  // namespace
}  // namespace kro::Xml::Dom
