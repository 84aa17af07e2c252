// The attributes of an element. The SAX parser gives such a list to its handler with each start
// tag, and a caller who adds an element to a document gives one to the document.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/attr.h"
#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/string.h"

namespace kro::Xml {

// A list holds nothing before `initialize` is called. A copy has attributes of its own, so a
// handler may keep a copy of the list that it gets. If there was no memory for a copy, it holds
// nothing.
class AttributeList {
 public:
  AttributeList() = default;
  AttributeList(const AttributeList& other);
  // Refers to the parser's own list, which is valid only until the handler returns.
  explicit AttributeList(zHroAttrList& parsed) : list_(&parsed) {}

  int32_t initialize(const Initializer* initializer);
  int32_t terminate();
  bool isAvailable() const { return list_ != nullptr; }

  uint32_t getLength() const;
  // Returns a copy of the attribute with this name, or an empty one if there is none.
  Attr getAttribute(const String* name) const;
  // Returns a copy of an attribute by its position, or an empty one if there is none.
  Attr getAttribute(uint32_t index) const;

  // Adds an attribute. Only the first 128 bytes of its name are kept. Returns kDuplicateAttribute
  // if there is an attribute with this name already.
  int32_t addAttribute(const String* name, const String* value);
  void clear();

  const zHroAttrList* core() const { return list_; }

 private:
  std::unique_ptr<zHroAttrList> own_;
  zHroAttrList* list_ = nullptr;  // either `own_` or the parser's list
};

}  // namespace kro::Xml
