// The attributes of a web item: those that the caller has set as metadata, and those that the item
// adds itself. They are stored in the JSON library's memory. When that is full, the functions that
// change them throw an exception, which OrNoMemory catches (memory.h).
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/item.h"
#include "common_lib/json/value.h"

namespace AbstractStorage {

class Attributes {
 public:
  Attributes() = default;
  explicit Attributes(const kro::Json::Object& members) : members_(members) {}

  // Copies every field of a record. A block of bytes becomes the text "Invalid Type". If there is
  // no memory, this doesn't throw, but returns kNoMemory.
  int32_t Take(const Metadata& record);
  void Set(std::string_view key, kro::Json::Value value);

  // Returns a text, or an empty one if there is no such attribute or it isn't a text.
  std::string_view Text(std::string_view key) const { return Find(key).getString(); }
  // Returns a number, or 0 if there is no such attribute or it isn't a number.
  uint64_t Number(std::string_view key) const { return Find(key).getUInteger(); }

  const kro::Json::Object& members() const { return members_; }

 private:
  const kro::Json::Value& Find(std::string_view key) const;

  kro::Json::Object members_;
};

}  // namespace AbstractStorage
