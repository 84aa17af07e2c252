// The texts and attribute values of a document. Each entry is the text's length as an index, the
// text and a zero byte; a text is known by the offset of its entry.
//
// Texts given to these operations must not lie in the table.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/result.h"

namespace zhro {

class TextTable {
 public:
  [[nodiscard]] bool Initialize();  // memory for the first texts

  // Stores `text` in an entry at the end. kTooLarge when an index can't reach beyond it.
  zHResult Add(std::string_view text, uint32_t& entry);
  // Adds to the last entry; kInvalidArgument for any other.
  zHResult Extend(uint32_t entry, std::string_view more);
  // Puts `text` in the place of the entry's own; false when it is longer than that.
  [[nodiscard]] bool Replace(uint32_t entry, std::string_view text);

  std::string_view text(uint32_t entry) const;
  std::string_view bytes() const { return bytes_.view(); }

 private:
  static constexpr uint32_t kNone = 0xFFFFFFFF;

  Buffer bytes_;
  uint32_t last_ = kNone;
};

}  // namespace zhro
