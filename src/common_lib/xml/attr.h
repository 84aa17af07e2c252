// One attribute of an element, as a copy that doesn't belong to a document.
#pragma once

#include <cstdint>
#include <memory>

#include "common_lib/xml/core/attr.h"
#include "common_lib/xml/initializer.h"
#include "common_lib/xml/string.h"

namespace kro::Xml {

// An attribute has no name or value before `initialize` is called, and a copy has none if there was
// no memory for it. The strings that the functions return are valid until the attribute changes.
class Attr {
 public:
  Attr() = default;
  Attr(const Attr& other) { *this = other; }
  explicit Attr(const zHroAttr& other) { Copy(&other); }
  Attr& operator=(const Attr& other);

  int32_t initialize(const Initializer* initializer);
  int32_t terminate();
  bool isAvailable() const { return attr_ != nullptr; }

  String getName() const;
  String getValue() const;
  int32_t setName(const String* name);
  int32_t setValue(const String* value);

 private:
  void Copy(const zHroAttr* other);

  std::unique_ptr<zHroAttr> attr_;
};

}  // namespace kro::Xml
