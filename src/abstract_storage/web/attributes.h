// What a web item has been told, and what it notes for itself. It lives in the JSON library's
// memory, and whatever changes it throws when that is full.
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

  // Every field, in place of an attribute of its name; a block becomes the text "Invalid Type".
  // Gives kNoMemory in place of throwing.
  int32_t Take(const Metadata& record);
  void Set(std::string_view key, kro::Json::Value value);

  // Empty or 0 for what is missing or of another type.
  std::string_view Text(std::string_view key) const { return Find(key).getString(); }
  uint64_t Number(std::string_view key) const { return Find(key).getUInteger(); }

  const kro::Json::Object& members() const { return members_; }

 private:
  const kro::Json::Value& Find(std::string_view key) const;

  kro::Json::Object members_;
};

}  // namespace AbstractStorage
