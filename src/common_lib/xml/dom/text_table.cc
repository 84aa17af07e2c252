#include "common_lib/xml/dom/text_table.h"

#include <cstring>

#include "common_lib/xml/dom/table_index.h"

namespace zhro {

namespace {

void PutText(std::string_view text, char* to) {
  if (!text.empty()) memcpy(to, text.data(), text.size());
  to[text.size()] = '\0';
}

}  // namespace

bool TextTable::Initialize() {
  constexpr size_t kFirstCapacity = 5240;
  return bytes_.Reserve(kFirstCapacity);
}

zHResult TextTable::Add(std::string_view text, uint32_t& entry) {
  const size_t most = bytes_.size() + kLongestIndex + text.size() + 1;
  if (most > kLargestIndex) return kTooLarge;
  if (!bytes_.Reserve(most)) return kNoMemory;
  entry = last_ = static_cast<uint32_t>(bytes_.size());
  char* to = StoreIndex(static_cast<uint32_t>(text.size()), bytes_.data() + entry);
  PutText(text, to);
  bytes_.set_size(static_cast<size_t>(to - bytes_.data()) + text.size() + 1);
  return 0;
}

zHResult TextTable::Extend(uint32_t entry, std::string_view more) {
  if (last_ == kNone || entry != last_) return kInvalidArgument;
  const size_t most = bytes_.size() + kLongestIndex + more.size();
  if (most > kLargestIndex) return kTooLarge;
  if (!bytes_.Reserve(most)) return kNoMemory;

  // If the new length takes more bytes than the old one, the text has to move.
  const std::string_view old = text(entry);
  const size_t size = old.size() + more.size();
  char* length = bytes_.data() + entry;
  char* from = length + GetIndexSize(length);
  char* to = length + IndexSize(static_cast<uint32_t>(size));
  if (to != from) memmove(to, from, old.size());
  StoreIndex(static_cast<uint32_t>(size), length);
  PutText(more, to + old.size());
  bytes_.set_size(static_cast<size_t>(to - bytes_.data()) + size + 1);
  return 0;
}

bool TextTable::Replace(uint32_t entry, std::string_view text) {
  if (text.size() > this->text(entry).size()) return false;
  PutText(text, StoreIndex(static_cast<uint32_t>(text.size()), bytes_.data() + entry));
  return true;
}

std::string_view TextTable::text(uint32_t entry) const {
  const char* length = bytes_.data() + entry;
  return {length + GetIndexSize(length), GetIndex(length)};
}

}  // namespace zhro
