// How callers of the XML library refer to a node of a document.
#pragma once

#include "common_lib/xml/dom/doc.h"

namespace kro::Xml::Dom {

// Refers to a node as long as the document exists and contains the node. `invalidNodeId` refers to
// no node.
struct NodeId {
  constexpr NodeId() = default;
  constexpr NodeId(zHroDoc* in, zHroNode which, bool is_meta)
      : document(in), node(which), meta(is_meta) {}
  // Returns the id of `node` in `document`, or invalidNodeId if `node` is 0.
  static NodeId Of(zHroDoc* document, zHroNode node) {
    return node ? NodeId(document, node, false) : NodeId();
  }

  bool operator==(const NodeId&) const = default;
  // An id can be compared with 0: only invalidNodeId equals it. No id equals another number.
  bool operator==(int number) const { return number == 0 && !*this; }
  bool operator!() const { return *this == NodeId(); }

  zHroDoc* document = nullptr;
  zHroNode node = 0;
  bool meta = false;  // whether the node is a declaration before the root element
};

inline constexpr NodeId invalidNodeId;

}  // namespace kro::Xml::Dom
