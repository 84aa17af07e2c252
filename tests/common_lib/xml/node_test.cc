/*
 * Checks the identifiers of nodes and the Node view that reads and changes a document through
 * them. The main test builds a small tree with Document, then looks at it and edits it through
 * Node objects, which refer to the document's nodes by id. Misuse must give invalidNodeId or -1.
 */
#include "common_lib/xml/node.h"

#include "common_lib/xml/document.h"
#include "xml_fixture.h"

namespace kro::Xml::Dom {
namespace {

TEST(XmlNodeIdTest, ComparesWithNoNode) {
  // A made-up address: comparing ids must work on the stored values, without reading a document.
  zHroDoc* const document = reinterpret_cast<zHroDoc*>(8);
  EXPECT_TRUE(!NodeId());
  EXPECT_TRUE(NodeId() == 0);
  EXPECT_TRUE(NodeId() != 1);
  // The document is part of the comparison, so node 0 of a document differs from no node.
  EXPECT_TRUE(NodeId(document, 0, false) != 0);
  EXPECT_TRUE(NodeId(document, 16, false) != NodeId(document, 16, true));
}

TEST_F(XmlTest, NodesShowTheirSurroundings) {
  Document document;
  ASSERT_EQ(document.initialize(&initializer_), 0);
  const String name("a"), text("t"), key("k"), value("v");
  const NodeId id = document.addElementChild(document.getDocRoot(), &name, nullptr, &text);
  document.setAttribute(id, &key, &value);

  const Node top(document.getDocRoot());
  EXPECT_EQ(top.getNodeName().view(), "xml");
  EXPECT_EQ(top.getNodeValue().view(), "version=\"1.0\"");
  EXPECT_EQ(top.getOwnerDocument(), &document);
  EXPECT_EQ(top.getFirstChild(), id);

  Node element(id);
  EXPECT_EQ(element.getNodeName().view(), "a");
  // An element has no value of its own. Its text is the value of its first child.
  EXPECT_EQ(element.getNodeValue().data, nullptr);
  EXPECT_EQ(Node(element.getFirstChild()).getNodeValue().view(), "t");
  const Node attribute(document.getFirstAttr(id));
  EXPECT_EQ(attribute.getNodeName().view(), "k");
  EXPECT_EQ(attribute.getNodeValue().view(), "v");

  const NodeId b = element.appendChild(document.createElement(&key, nullptr, nullptr));
  EXPECT_EQ(element.getLastChild(), b);
  // The children are now t, c, b: the new node stands behind the one passed as reference.
  const NodeId c = element.insertBefore(document.createTextNode(&value), element.getFirstChild());
  EXPECT_EQ(Node(c).getNextSibling(), b);
  EXPECT_EQ(element.appendChild(document.getDocRoot()), invalidNodeId);
  // Removing just detaches the node. The id stays usable until recurseDelete.
  EXPECT_EQ(element.removeChild(b), b);
  document.recurseDelete(b);
  EXPECT_EQ(element.getLastChild(), c);

  const Node none(invalidNodeId);
  EXPECT_EQ(none.getNodeType(), -1);
  EXPECT_EQ(none.getParentNode(), invalidNodeId);
}

}  // namespace
}  // namespace kro::Xml::Dom
