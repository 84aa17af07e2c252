/*
 * Answers questions about one node by passing its number to the zHroDoc that its id points to.
 * Nothing read is kept here, so each call asks the document again. Node numbers that come back go
 * through NodeId::Of, which turns 0 into invalidNodeId. The two canHaveChildNode functions are
 * plain tables of node types; appendChild consults the one for pairs before it changes the
 * document.
 */
#include "common_lib/xml/node.h"

namespace kro::Xml::Dom {
namespace {

// The type of a document fragment. The DOM has such nodes, but our documents never contain one.
constexpr int32_t kFragmentNode = 40;

}  // namespace

int32_t Node::getNodeType() const {
  // An unavailable node gets -1, which matches no case in the switches of this file. getNodeName
  // and getNodeValue therefore reach their default branch and don't use a null document.
  return isAvailable() ? id_.document->GetNodeType(id_.node) : -1;
}

String Node::getNodeName() const {
  switch (getNodeType()) {
    case kDocumentNode:
      return "xml";
    case kCompactElement:
    case kWritableElement:
      return id_.document->GetNodeName(id_.node);
    case kAttributeNode:
      return id_.document->GetAttrName(id_.node);
    default:
      return String();
  }
}

String Node::getNodeValue() const {
  switch (getNodeType()) {
    case kDocumentNode:
      return "version=\"1.0\"";
    case kAttributeNode:
      return id_.document->GetAttrValue(id_.node);
    case kTextNode:
      return id_.document->GetText(id_.node);
    default:
      return String();
  }
}

// Tests only the document pointer, so an id whose node is 0 still leads to the owner.
Document* Node::getOwnerDocument() const { return id_.document ? id_.document->owner() : nullptr; }

NodeId Node::getParentNode() const {
  if (!isAvailable()) return invalidNodeId;
  return NodeId::Of(id_.document, id_.document->GetParent(id_.node));
}

NodeId Node::getFirstChild() const {
  if (!isAvailable()) return invalidNodeId;
  return NodeId::Of(id_.document, id_.document->GetChild(id_.node));
}

NodeId Node::getLastChild() const {
  if (!isAvailable()) return invalidNodeId;
  return NodeId::Of(id_.document, id_.document->GetLastChild(id_.node));
}

NodeId Node::getNextSibling() const {
  if (!isAvailable()) return invalidNodeId;
  return NodeId::Of(id_.document, id_.document->GetSibling(id_.node));
}

bool Node::hasChildNodes() const { return isAvailable() && id_.document->HasChildNodes(id_.node); }

bool Node::hasAttributes() const { return isAvailable() && id_.document->HasAttributes(id_.node); }

NodeId Node::insertBefore(NodeId newChild, NodeId refChild) {
  if (!isAvailable()) return invalidNodeId;
  return NodeId::Of(id_.document, id_.document->InsertNode(id_.node, refChild.node, newChild.node));
}

NodeId Node::appendChild(NodeId child) {
  // Also refuses ids without a node, on either side, because their type is -1. insertBefore
  // doesn't compare types itself.
  if (!canHaveChildNode(getNodeType(), Node(child).getNodeType())) return invalidNodeId;
  return insertBefore(child, getLastChild());
}

NodeId Node::removeChild(NodeId child) {
  if (!isAvailable()) return invalidNodeId;
  return NodeId::Of(id_.document, id_.document->RemoveChild(child.node, id_.node));
}

bool canHaveChildNode(int32_t type) {
  switch (type) {
    case kDocumentNode:
    case kAttributeNode:
    case kEntityNode:
    case kCompactElement:
    case kWritableElement:
    case kFragmentNode:
      return true;
    default:
      return false;
  }
}

bool canHaveChildNode(int32_t parent, int32_t child) {
  // Compares `child` with each listed type. For example, kTextNode is accepted below an element
  // but not directly below the document, whose list lacks it.
  const auto is_one_of = [child](auto... types) { return ((child == types) || ...); };
  switch (parent) {
    case kDocumentNode:
      return is_one_of(kCompactElement, kWritableElement, kInstructionNode, kCommentNode);
    case kCompactElement:
    case kWritableElement:
      return is_one_of(kCompactElement, kWritableElement, kCDataNode, kTextNode, kInstructionNode,
                       kCommentNode);
    case kAttributeNode:
      return is_one_of(kTextNode);
    case kFragmentNode:
      return is_one_of(kEntityNode, kTextNode);
    default:
      return false;
  }
}

}  // namespace kro::Xml::Dom
