#include "common_lib/xml/dom/name_table.h"

#include <cstring>

#include "common_lib/xml/dom/table_index.h"

bool zHroNameTable::Initialize() {
  constexpr size_t kFirstCapacity = 2024;
  return names_.Reserve(kFirstCapacity);
}

uint32_t zHroNameTable::hash(std::string_view name) {
  uint32_t hash = 0;
  for (char c : name) hash = (hash << 8 | static_cast<uint8_t>(c)) % kBuckets;
  return hash;
}

int32_t zHroNameTable::lookNins(std::string_view name) {
  uint32_t& bucket = buckets_[hash(name)];
  for (uint32_t position = bucket; position != 0; position = entries_[position - 1].next) {
    const uint32_t index = entries_[position - 1].name;
    if (Holds(index, name)) return static_cast<int32_t>(index);
  }

  const size_t index = names_.size() + 1;
  const size_t end = index + name.size() + 1;
  if (end > zhro::kLargestIndex || !names_.Reserve(end)) return -1;
  if (!entries_.Append({static_cast<uint32_t>(index), bucket})) return -1;
  bucket = static_cast<uint32_t>(entries_.size());

  char* stored = names_.data() + index;
  stored[-1] = static_cast<char>(name.size());
  if (!name.empty()) memcpy(stored, name.data(), name.size());
  stored[name.size()] = '\0';
  names_.set_size(end);
  return static_cast<int32_t>(index);
}

bool zHroNameTable::Holds(uint32_t index, std::string_view name) const {
  const std::string_view stored = names_.view().substr(index);
  return stored.size() > name.size() && stored.starts_with(name) && stored[name.size()] == '\0';
}
