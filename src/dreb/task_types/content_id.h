// A content id that has been checked: "XX0000-KXTA00001_00-0000000000000001". The title id in it
// becomes a folder's name, so only letters, digits, "-" and "_" pass.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"

namespace oru {

// Empty until assigned.
class OruTaskContentId {
 public:
  static constexpr size_t kLength = 36;

  // Whether a content id could hold `text` as its title id.
  static bool IsTitleId(std::string_view text);

  // kBadArgument leaves it as it was.
  int32_t Assign(std::string_view text);

  // kBadArgument while empty.
  int32_t GetTitleId(orustring& title_id) const;
  bool IsEqual(const OruTaskContentId& other) const { return text() == other.text(); }
  std::string_view text() const { return text_; }

 private:
  char text_[kLength + 1] = {};
};

}  // namespace oru
