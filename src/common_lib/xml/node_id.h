// Names a node of a document.
#pragma once

#include "common_lib/xml/dom/doc.h"

namespace kro::Xml::Dom {

struct NodeId {
  constexpr NodeId() = default;
  constexpr NodeId(zHroDoc* in, zHroNode which, bool is_meta)
      : document(in), node(which), meta(is_meta) {}
  // `node` of `document`; no node gives the invalid id.
  static NodeId Of(zHroDoc* document, zHroNode node) {
    return node ? NodeId(document, node, false) : NodeId();
  }

  bool operator==(const NodeId&) const = default;
  // 0 stands for the invalid id; no id equals another number.
  bool operator==(int number) const { return number == 0 && !*this; }
  bool operator!() const { return *this == NodeId(); }

  zHroDoc* document = nullptr;
  zHroNode node = 0;
  bool meta = false;  // a declaration before the root element
};

inline constexpr NodeId invalidNodeId;

}  // namespace kro::Xml::Dom
