// What a document's queries found.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/dom/node_list.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/node_id.h"
#include "common_lib/xml/string.h"

namespace kro::Xml::Dom {

// Only a query of Document fills it, and that document must outlive it. A copy is empty.
class NodeList {
 public:
  NodeList() = default;
  NodeList(const NodeList&) {}
  NodeList& operator=(const NodeList&) = delete;

  int32_t initialize(const Initializer* initializer);  // never succeeds
  int32_t terminate();
  void clear() { nodes_.reset(); }
  bool isAvailable() const { return nodes_ != nullptr; }

  uint32_t getLength() const { return nodes_ ? nodes_->GetLength() : 0; }
  NodeId item(uint32_t position) const;
  NodeId operator[](uint32_t position) const { return item(position); }
  // The first node of this name; the node itself when the list holds it.
  NodeId findItem(const String* name) const;
  NodeId findItem(NodeId node) const;

  NodeId insertFirst(NodeId node);
  NodeId insertLast(NodeId node);
  NodeId removeItem(NodeId node);

 private:
  friend class Document;
  void Take(zHroDoc* document, zHroNodeList* nodes);

  std::unique_ptr<zHroNodeList> nodes_;
  zHroDoc* document_ = nullptr;
};

}  // namespace kro::Xml::Dom
