// A content id, such as "XX0000-KXTA00001_00-0000000000000001". It may only have letters, digits,
// "-" and "_", because the title id in it ("KXTA00001") becomes the name of a folder.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"

namespace oru {

// The object is empty until Assign.
class OruTaskContentId {
 public:
  static constexpr size_t kLength = 36;

  // Returns whether `text` has the form of a title id: nine of the allowed characters.
  static bool IsTitleId(std::string_view text);

  // If `text` isn't a content id, returns kBadArgument and leaves the object unchanged.
  int32_t Assign(std::string_view text);

  // Returns kBadArgument if the object is empty.
  int32_t GetTitleId(orustring& title_id) const;
  bool IsEqual(const OruTaskContentId& other) const { return text() == other.text(); }
  std::string_view text() const { return text_; }

 private:
  char text_[kLength + 1] = {};
};

}  // namespace oru
