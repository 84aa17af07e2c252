/*
 * Wraps the zHroNodeList that a Document hands over through Take. Each operation first tests
 * nodes_, so a list that was never filled, or was cleared, answers with invalidNodeId.
 */
#include "common_lib/xml/node_list.h"

#include "common_lib/xml/result.h"

namespace kro::Xml::Dom {

int32_t NodeList::initialize(const Initializer* initializer) {
  if (nodes_) return kAlreadyInitialized;
  return initializer && initializer->isInitialized() ? kNotSupported : kOutOfMemory;
}

int32_t NodeList::terminate() {
  if (!nodes_) return kNotInitialized;
  // Leaves document_ as it is, which does no harm because nodes_ is tested before document_ is
  // used.
  clear();
  return 0;
}

NodeId NodeList::item(uint32_t position) const {
  return nodes_ ? NodeId::Of(document_, nodes_->Item(position)) : invalidNodeId;
}

NodeId NodeList::findItem(const String* name) const {
  if (!nodes_ || !name || name->empty()) return invalidNodeId;
  return NodeId::Of(document_, nodes_->FindItem(name->view()));
}

NodeId NodeList::findItem(NodeId node) const {
  // Only the node number is compared, so `node` must come from the list's own document.
  return nodes_ ? NodeId::Of(document_, nodes_->FindItem(node.node)) : invalidNodeId;
}

NodeId NodeList::insertFirst(NodeId node) {
  return nodes_ ? NodeId::Of(document_, nodes_->InsertFirst(node.node)) : invalidNodeId;
}

NodeId NodeList::insertLast(NodeId node) {
  return nodes_ ? NodeId::Of(document_, nodes_->InsertLast(node.node)) : invalidNodeId;
}

NodeId NodeList::removeItem(NodeId node) {
  return nodes_ ? NodeId::Of(document_, nodes_->RemoveItem(node.node)) : invalidNodeId;
}

void NodeList::Take(zHroDoc* document, zHroNodeList* nodes) {
  // Deletes the previous list, if there is one.
  nodes_.reset(nodes);
  document_ = document;
}

}  // namespace kro::Xml::Dom
