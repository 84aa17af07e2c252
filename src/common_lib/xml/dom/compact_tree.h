// The nodes of a loaded document as one run of bytes, in document order; a node is known by its
// offset. Texts and names are in tables of their own.
//
//   offset 0     00                so that 0 is no node
//   document     10
//   declaration  type, text        those before the root element; nothing links them
//   element      type, name (2 bytes), distance to the next sibling (4 bytes),
//                distance to the first child when it has children, its attributes, its children
//   other nodes  type, text, and 01 when a sibling follows
//
// Distances count from where they stand. Numbers without a size are indexes as in table_index.h;
// the others begin with their most significant byte.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/array.h"
#include "common_lib/xml/dom/node.h"

namespace zhro {

class CompactTree {
 public:
  static constexpr zHroNode kDocument = 1;
  static constexpr zHroNode kFirstNode = 2;

  [[nodiscard]] bool Initialize();  // the document node alone

  std::string_view bytes() const { return bytes_.view(); }

  uint8_t type_byte(zHroNode node) const;
  uint32_t value(zHroNode node) const;  // an element's name, another node's text

  // 0 when there is none.
  zHroNode Root() const;  // before there is one: where it will be
  zHroNode Child(zHroNode node) const;
  zHroNode LastChild(zHroNode node) const;
  zHroNode Sibling(zHroNode node) const;
  zHroNode Parent(zHroNode node);
  zHroNode FirstAttribute(zHroNode element) const;
  zHroNode NextAttribute(zHroNode entry) const;

  // Document order: the node after `node`, and the one after its whole subtree.
  zHroNode Next(zHroNode node) const;
  zHroNode After(zHroNode node) const;

  // Appends a node as the last child of `parent`, or at the top level for kDocument. Only an
  // element with nothing behind it can grow: kReadOnly for any other parent.
  //
  // The attributes of a new element are written when something is added after it, or else by
  // FlushAttributes, which ends an element without children. They can't be read before.
  zHResult Add(zHroNode parent, uint8_t type_byte, uint32_t value, zHroNode& added,
               Buffer attributes = {});
  [[nodiscard]] bool FlushAttributes();

 private:
  // An element and one of its children.
  struct Link {
    zHroNode parent;
    zHroNode child;
  };

  const char* at(zHroNode offset) const { return bytes_.data() + offset; }
  zHroNode end() const { return bytes_.size(); }
  zHroNode RecordEnd(zHroNode node) const;
  // Room for `size` bytes and a zero byte behind them, which ends an element's attributes.
  bool Reserve(size_t size) { return bytes_.Reserve(bytes_.size() + size + 1); }
  void Put(std::string_view bytes);
  void PutIndex(uint32_t value);
  bool CanGrow(zHroNode parent) const;
  void SetFlag(zHroNode node, uint8_t flag);
  // Prepares the end of the tree for a child of `parent` that comes after `last_child`.
  void LinkNext(zHroNode parent, zHroNode last_child);

  Buffer bytes_;
  Buffer pending_attributes_;
  // The last children of the element that grows and of those around it, outermost first.
  Array<Link> last_children_;
  // What Parent found last: going through siblings, it need not begin with the first.
  Link found_ = {};
};

}  // namespace zhro
