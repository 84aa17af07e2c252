// The tree of a document that was loaded from a text (the compact form of doc.h). All nodes are in
// one sequence of bytes, in the order of the text. A large document therefore takes little memory,
// but nodes can only be added at the end. A node is identified by its offset in that sequence.
//
// Names and texts are in tables of their own (name_table.h, text_table.h). The nodes contain only
// their indexes:
//
//   offset 0      00, because 0 must not be a node
//   document      10
//   declarations  type, text (instructions and declarations before the root element)
//   element       type, name (2 bytes), distance to the next sibling (4 bytes), distance to the
//                 first child if there is one, attributes (attribute_entry.h), children
//   other nodes   type, text, and 01 if a sibling follows
//
// A distance counts from the place where it is stored. Names and distances with a given size begin
// with their most significant byte. All other numbers are stored as table_index.h says.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/array.h"
#include "common_lib/xml/dom/node.h"

namespace zhro {

// The functions that look for a node or an attribute return 0 if there is none.
class CompactTree {
 public:
  static constexpr zHroNode kDocument = 1;
  static constexpr zHroNode kFirstNode = 2;

  // Makes a tree with the document node alone. Returns false if there is no memory.
  [[nodiscard]] bool Initialize();

  std::string_view bytes() const { return bytes_.view(); }

  uint8_t type_byte(zHroNode node) const;
  // Returns the index of an element's name, or that of another node's text.
  uint32_t value(zHroNode node) const;

  // Returns the root element. If there is none yet, returns the offset at which it will be.
  zHroNode Root() const;

  // Returns the first child.
  zHroNode Child(zHroNode node) const;
  zHroNode LastChild(zHroNode node) const;
  zHroNode Sibling(zHroNode node) const;
  zHroNode Parent(zHroNode node);
  zHroNode FirstAttribute(zHroNode element) const;
  zHroNode NextAttribute(zHroNode entry) const;

  // Returns the node that comes next in the text, which is the first child if there is one.
  zHroNode Next(zHroNode node) const;
  // Returns the next node in the text that isn't below `node`.
  zHroNode After(zHroNode node) const;

  // Adds a node after the other children of `parent` and stores it in `added`. `parent` is
  // kDocument for the root element and for anything before it. Returns kReadOnly if `parent` can't
  // get children any more, because something has been added after it.
  //
  // `attributes` are the entries for a new element. They are stored only when the next node is
  // added, and can't be read before that, because the distance to the first child has to come
  // before them. At the end of an element FlushAttributes stores them.
  zHResult Add(zHroNode parent, uint8_t type_byte, uint32_t value, zHroNode& added,
               Buffer attributes = {});
  // Stores the attributes of the element that was added last. It can't get children after that.
  // Returns false if there is no memory.
  [[nodiscard]] bool FlushAttributes();

 private:
  // An element and one of its children.
  struct Link {
    zHroNode parent;
    zHroNode child;
  };

  const char* at(zHroNode offset) const { return bytes_.data() + offset; }
  zHroNode end() const { return bytes_.size(); }
  // Returns the offset at which a node without children ends.
  zHroNode RecordEnd(zHroNode node) const;
  // Makes room for `size` more bytes and for a zero byte after them, which ends the attributes of
  // the last element. Returns false if there is no memory.
  bool Reserve(size_t size) { return bytes_.Reserve(bytes_.size() + size + 1); }
  // Adds bytes at the end. Reserve must have made room for them.
  void Put(std::string_view bytes);
  // Adds a number at the end, as table_index.h says. Reserve must have made room for it.
  void PutIndex(uint32_t value);
  // Returns whether a node can get one more child.
  bool CanGrow(zHroNode parent) const;
  void SetFlag(zHroNode node, uint8_t flag);
  // Links the node that is added next as a child of `parent`, after `last_child`, which is 0 if
  // there is no child yet.
  void LinkNext(zHroNode parent, zHroNode last_child);

  Buffer bytes_;
  // The attributes of the last element, which are not in `bytes_` yet.
  Buffer pending_attributes_;
  // The last child of the element to which nodes are being added, and those of the elements around
  // it. The outermost element comes first.
  Array<Link> last_children_;
  // The last result of Parent. If its next call is for a later child of the same element, the
  // search begins here and not with the first child.
  Link found_ = {};
};

}  // namespace zhro
