#include "common_lib/xml/dom/attribute_entry.h"

#include "common_lib/xml/dom/table_index.h"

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

bool AppendAttribute(uint32_t name, uint32_t value, int32_t count, Buffer& entries) {
  char entry[2 + 2 * kLongestIndex] = {kEntry};
  char* end = entry + 1;
  if (count > 1) {
    entry[0] = kFirstOfSeveral;
    *end++ = static_cast<char>(count);
  }
  end = StoreIndex(value, StoreIndex(name, end));
  return entries.Append({entry, static_cast<size_t>(end - entry)});
}

}  // namespace zhro
