// Nodes of one document, as its queries give them.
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
  // A list belongs to a document, and none is ever copied: these leave it empty and answer
  // kNotSupported.
  zHResult Initialize();
  zHResult Initialize(const zHroNodeList& other);

  const zHroDoc* document() const { return document_; }
  uint32_t GetLength() const { return static_cast<uint32_t>(nodes_.size()); }

  // These give back the node; 0 without memory, beyond the end or when the list doesn't hold it.
  zHroNode InsertFirst(zHroNode node);
  zHroNode InsertLast(zHroNode node);
  zHroNode Item(uint32_t position) const;
  zHroNode RemoveItem(zHroNode node);  // the first of several
  zHroNode FindItem(zHroNode node) const;
  zHroNode FindItem(std::string_view name) const;

 private:
  const zHroDoc* document_ = nullptr;
  zhro::Array<zHroNode> nodes_;
};
