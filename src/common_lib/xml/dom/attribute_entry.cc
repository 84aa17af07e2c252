#include "common_lib/xml/dom/attribute_entry.h"

namespace zhro {

namespace {

constexpr char kEntry = 0x01;
constexpr char kFirstOfSeveral = 0x21;

}  // namespace

AttributeEntry ReadAttribute(const char* entry) {
  const char* name = entry + (*entry == kFirstOfSeveral ? 2 : 1);
  const char* value = name + GetIndexSize(name);
  return {GetIndex(name), GetIndex(value), value + GetIndexSize(value)};
}

AttributeBytes::AttributeBytes(uint32_t name, uint32_t value, int32_t count) {
  char* end = bytes_;
  *end++ = count > 1 ? kFirstOfSeveral : kEntry;
  if (count > 1) *end++ = static_cast<char>(count);
  end = StoreIndex(value, StoreIndex(name, end));
  size_ = static_cast<size_t>(end - bytes_);
}

}  // namespace zhro
