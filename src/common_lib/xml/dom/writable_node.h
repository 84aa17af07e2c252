// The nodes of a document that can be edited: separate records, linked by pointers.
//
// A node that has been made or taken out belongs to who did it until it is put into a tree; a tree
// owns all that is below it.
#pragma once

#include <cstdint>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/dom/node.h"

struct zHroNODE : zhro::CoreObject {
  zHroNODE(uint8_t type_byte, uint32_t value) : type_byte(type_byte), value(value) {}

  // Puts the detached `node` behind the child `reference`; null for the front.
  void Insert(zHroNODE* reference, zHroNODE& node);
  // Takes `child` out.
  void Remove(zHroNODE& child);

  uint8_t type_byte;        // first, as node.h wants it
  uint32_t value;           // an element's name, another node's text
  zhro::Buffer attributes;  // their entries, and a zero byte behind them
  zHroNODE* parent = nullptr;
  zHroNODE* next = nullptr;
  zHroNODE* first_child = nullptr;
  zHroNODE* last_child = nullptr;
};

namespace zhro {

inline zHroNode Handle(const zHroNODE* node) { return reinterpret_cast<zHroNode>(node); }

// Null for no node and for an attribute's entry.
inline zHroNODE* NodeAt(zHroNode handle) {
  const bool is_node =
      handle != 0 && NodeType(*reinterpret_cast<uint8_t*>(handle)) != kAttributeNode;
  return is_node ? reinterpret_cast<zHroNODE*>(handle) : nullptr;
}

// Deletes detached nodes, `first` and those linked behind it, with everything below them.
void DeleteNodes(zHroNODE* first);

}  // namespace zhro
