// The list in which a document (doc.h) returns several nodes.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/memory.h"
#include "common_lib/xml/core/result.h"
#include "common_lib/xml/dom/array.h"
#include "common_lib/xml/dom/node.h"

class zHroDoc;

class zHroNodeList : public zhro::CoreObject {
 public:
  // Empties the list and binds it to `document`, which must outlive it.
  void Initialize(const zHroDoc& document);
  // Empties the list and returns kNotSupported, because a list needs a document.
  zHResult Initialize();
  // Empties the list and returns kNotSupported: lists can't be copied.
  zHResult Initialize(const zHroNodeList& other);

  const zHroDoc* document() const { return document_; }
  uint32_t GetLength() const { return static_cast<uint32_t>(nodes_.size()); }

  // Returns the node, or 0 if there is no memory.
  zHroNode InsertFirst(zHroNode node);
  // Returns the node, or 0 if there is no memory.
  zHroNode InsertLast(zHroNode node);
  // Returns the node at a position, or 0 if the list is shorter.
  zHroNode Item(uint32_t position) const;
  // Removes the first occurrence of the node. Returns the node, or 0 if the list doesn't contain
  // it.
  zHroNode RemoveItem(zHroNode node);
  // Returns the node, or 0 if the list doesn't contain it.
  zHroNode FindItem(zHroNode node) const;
  // Returns the first node with this name, or 0 if the list contains none.
  zHroNode FindItem(std::string_view name) const;

 private:
  const zHroDoc* document_ = nullptr;
  zhro::Array<zHroNode> nodes_;
};
