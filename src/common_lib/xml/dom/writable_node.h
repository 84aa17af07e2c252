// The nodes of a document that can be changed (the writable form of doc.h). Each node is an object
// of its own, and pointers link them.
//
// A tree owns its nodes. A node that has been made but not inserted yet, or that has been removed,
// belongs to the caller, with everything below it.
#pragma once

#include <cstdint>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/dom/node.h"

struct zHroNODE : zhro::CoreObject {
  zHroNODE(uint8_t type_byte, uint32_t value) : type_byte(type_byte), value(value) {}

  // Puts `node`, which isn't in a tree, after the child `reference` of this node. If `reference` is
  // null, `node` becomes the first child.
  void Insert(zHroNODE* reference, zHroNODE& node);
  // Takes a child out of the tree.
  void Remove(zHroNODE& child);

  uint8_t type_byte;        // must be the first member (node.h)
  uint32_t value;           // the index of an element's name, or the offset of another node's text
  zhro::Buffer attributes;  // the entries (attribute_entry.h), followed by a zero byte
  zHroNODE* parent = nullptr;
  zHroNODE* next = nullptr;
  zHroNODE* first_child = nullptr;
  zHroNODE* last_child = nullptr;
};

namespace zhro {

// Returns the zHroNode that refers to a node, or 0 for null.
inline zHroNode Handle(const zHroNODE* node) { return reinterpret_cast<zHroNode>(node); }

// Returns the node to which `handle` refers. Returns null if it refers to no node or to an
// attribute.
inline zHroNODE* NodeAt(zHroNode handle) {
  const bool is_node =
      handle != 0 && NodeType(*reinterpret_cast<uint8_t*>(handle)) != kAttributeNode;
  return is_node ? reinterpret_cast<zHroNODE*>(handle) : nullptr;
}

// Deletes `first` and all its later siblings, with everything below them. Nothing may refer to them
// any more.
void DeleteNodes(zHroNODE* first);

}  // namespace zhro
