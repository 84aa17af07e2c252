// The list in which a document returns several nodes.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/dom/node_list.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/node_id.h"
#include "common_lib/xml/string.h"

namespace kro::Xml::Dom {

// A list is empty until it is given to Document::getChildNodes or another function that fills it.
// It can be used as long as that document exists. A copy of a list is always empty.
class NodeList {
 public:
  NodeList() = default;
  NodeList(const NodeList&) {}
  NodeList& operator=(const NodeList&) = delete;

  // Always fails: only a document can fill a list.
  int32_t initialize(const Initializer* initializer);
  int32_t terminate();
  void clear() { nodes_.reset(); }
  bool isAvailable() const { return nodes_ != nullptr; }

  uint32_t getLength() const { return nodes_ ? nodes_->GetLength() : 0; }
  NodeId item(uint32_t position) const;
  NodeId operator[](uint32_t position) const { return item(position); }
  // Returns the first node of the list with this name, or invalidNodeId.
  NodeId findItem(const String* name) const;
  // Returns `node` if the list contains it, or invalidNodeId.
  NodeId findItem(NodeId node) const;

  NodeId insertFirst(NodeId node);
  NodeId insertLast(NodeId node);
  NodeId removeItem(NodeId node);

 private:
  friend class Document;
  // Replaces the list's content and takes ownership of `nodes`.
  void Take(zHroDoc* document, zHroNodeList* nodes);

  std::unique_ptr<zHroNodeList> nodes_;
  zHroDoc* document_ = nullptr;
};

}  // namespace kro::Xml::Dom
