// A view of one node of a document, with the operations of the node itself.
#pragma once

#include <cstdint>

#include "common_lib/xml/node_id.h"
#include "common_lib/xml/string.h"

namespace kro::Xml::Dom {

class Document;

// Every operation gives invalidNodeId, an empty text or false when there is no such node.
class Node {
 public:
  explicit Node(NodeId id) : id_(id) {}
  bool isAvailable() const { return id_.document && id_.node; }

  int32_t getNodeType() const;  // zHroNodeType, or -1 for no node
  // "xml" and its version for the document node; names of elements; names and values of attributes;
  // texts as values.
  String getNodeName() const;
  String getNodeValue() const;
  Document* getOwnerDocument() const;  // the handle that was initialised

  NodeId getParentNode() const;
  NodeId getFirstChild() const;
  NodeId getLastChild() const;
  NodeId getNextSibling() const;
  bool hasChildNodes() const;
  bool hasAttributes() const;
  // The node itself. Document makes lists.
  NodeId getChildNodes() const { return id_; }
  NodeId getAttributes() const { return id_; }

  // Despite its name it puts `newChild` directly after `refChild`, or first when that is no node.
  NodeId insertBefore(NodeId newChild, NodeId refChild);
  // Takes a node that is in no tree. Like every change, only in a document that is not read-only.
  NodeId appendChild(NodeId child);
  NodeId removeChild(NodeId child);

 private:
  NodeId id_;
};

// By node types.
bool canHaveChildNode(int32_t type);
bool canHaveChildNode(int32_t parent, int32_t child);

}  // namespace kro::Xml::Dom
