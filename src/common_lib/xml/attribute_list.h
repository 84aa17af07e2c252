// The attributes of an element: given to a document's editing operations, and what a parse handler
// gets with a start tag.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/attr.h"
#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/string.h"

namespace kro::Xml {

// Empty until `initialize`, or when there was no memory for a copy. A copy owns its attributes, so
// a handler may keep one of the list that it was given.
class AttributeList {
 public:
  AttributeList() = default;
  AttributeList(const AttributeList& other);
  // A view of the parser's own list, for the time of a callback.
  explicit AttributeList(zHroAttrList& parsed) : list_(&parsed) {}

  int32_t initialize(const Initializer* initializer);
  int32_t terminate();
  bool isAvailable() const { return list_ != nullptr; }

  uint32_t getLength() const;
  // Copies; empty ones when there is no such attribute.
  Attr getAttribute(const String* name) const;
  Attr getAttribute(uint32_t index) const;

  // Keeps the first 128 bytes of a longer name. No two attributes have the same name.
  int32_t addAttribute(const String* name, const String* value);
  void clear();

  const zHroAttrList* core() const { return list_; }

 private:
  std::unique_ptr<zHroAttrList> own_;
  zHroAttrList* list_ = nullptr;  // own_, or the parser's
};

}  // namespace kro::Xml
