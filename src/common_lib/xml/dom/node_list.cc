#include "common_lib/xml/dom/node_list.h"

#include <algorithm>

#include "common_lib/xml/dom/doc.h"

void zHroNodeList::Initialize(const zHroDoc& document) {
  document_ = &document;
  nodes_ = {};
}

zHResult zHroNodeList::Initialize() {
  document_ = nullptr;
  nodes_ = {};
  return zhro::kNotSupported;
}

zHResult zHroNodeList::Initialize(const zHroNodeList&) { return Initialize(); }

zHroNode zHroNodeList::InsertFirst(zHroNode node) {
  if (!nodes_.Append(node)) return 0;
  const auto nodes = nodes_.values();
  std::rotate(nodes.begin(), nodes.end() - 1, nodes.end());
  return node;
}

zHroNode zHroNodeList::InsertLast(zHroNode node) { return nodes_.Append(node) ? node : 0; }

zHroNode zHroNodeList::Item(uint32_t position) const {
  return position < nodes_.size() ? nodes_[position] : 0;
}

zHroNode zHroNodeList::RemoveItem(zHroNode node) {
  const auto nodes = nodes_.values();
  const auto found = std::ranges::find(nodes, node);
  if (found == nodes.end()) return 0;
  std::copy(found + 1, nodes.end(), found);
  nodes_.RemoveLast();
  return node;
}

zHroNode zHroNodeList::FindItem(zHroNode node) const {
  const auto nodes = nodes_.values();
  return std::ranges::find(nodes, node) == nodes.end() ? 0 : node;
}

zHroNode zHroNodeList::FindItem(std::string_view name) const {
  if (!document_) return 0;
  for (zHroNode node : nodes_.values()) {
    const char* its_name = document_->GetNodeName(node);
    if (its_name && name == its_name) return node;
  }
  return 0;
}
