// The functions of Document for a single node, in the form that the W3C's DOM gives them.
#pragma once

#include <cstdint>

#include "common_lib/xml/node_id.h"
#include "common_lib/xml/string.h"

namespace kro::Xml::Dom {

class Document;

// A function that finds nothing returns invalidNodeId, an empty string or false.
class Node {
 public:
  explicit Node(NodeId id) : id_(id) {}
  bool isAvailable() const { return id_.document && id_.node; }

  // Returns a zHroNodeType, or -1 if this object refers to no node.
  int32_t getNodeType() const;
  // Returns the name of an element or an attribute, and "xml" for the document itself. All other
  // nodes have no name.
  String getNodeName() const;
  // Returns the value of an attribute or the text of a text node, and `version="1.0"` for the
  // document itself. All other nodes have no value.
  String getNodeValue() const;
  // Returns the object whose `initialize` made the document, not one of its copies.
  Document* getOwnerDocument() const;

  NodeId getParentNode() const;
  NodeId getFirstChild() const;
  NodeId getLastChild() const;
  NodeId getNextSibling() const;
  bool hasChildNodes() const;
  bool hasAttributes() const;
  // Returns the node itself, not its children. Document::getChildNodes makes a list of them.
  NodeId getChildNodes() const { return id_; }
  // Returns the node itself, not its attributes. Document::getAttributes makes a list of them.
  NodeId getAttributes() const { return id_; }

  // Despite its name, it puts `newChild` directly after `refChild`. If `refChild` refers to no
  // node, `newChild` becomes the first child. Fails if the document is read-only.
  NodeId insertBefore(NodeId newChild, NodeId refChild);
  // Puts `child` after all other children. `child` must not be in a document already. Fails if the
  // document is read-only.
  NodeId appendChild(NodeId child);
  // Takes `child` out of the document. Fails if the document is read-only.
  NodeId removeChild(NodeId child);

 private:
  NodeId id_;
};

// Returns whether a node of this type (zHroNodeType) can have children.
bool canHaveChildNode(int32_t type);
// Returns whether a node of type `parent` can have children of type `child`.
bool canHaveChildNode(int32_t parent, int32_t child);

}  // namespace kro::Xml::Dom
