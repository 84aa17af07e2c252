// The table in which a document (doc.h) stores its texts and the values of its attributes. The
// nodes contain only the offset of a text in this table.
//
// A text is stored as its length (in the form of table_index.h), the text itself, and a zero byte.
//
// A text that is given to one of the functions must not be a part of the table's memory.
#pragma once

#include <cstdint>
#include <string_view>

#include "common_lib/xml/core/buffer.h"
#include "common_lib/xml/core/result.h"

namespace zhro {

class TextTable {
 public:
  // Allocates memory for the first texts. Returns false if there is none.
  [[nodiscard]] bool Initialize();

  // Adds a text at the end and stores its offset in `entry`. Returns kTooLarge if the table would
  // become larger than kLargestIndex.
  zHResult Add(std::string_view text, uint32_t& entry);
  // Appends to the text that was added last. Returns kInvalidArgument if `entry` is another text.
  zHResult Extend(uint32_t entry, std::string_view more);
  // Changes a text. Returns false and changes nothing if the new text is longer than the old one.
  [[nodiscard]] bool Replace(uint32_t entry, std::string_view text);

  std::string_view text(uint32_t entry) const;
  std::string_view bytes() const { return bytes_.view(); }

 private:
  static constexpr uint32_t kNone = 0xFFFFFFFF;

  Buffer bytes_;
  uint32_t last_ = kNone;  // the offset of the text that was added last
};

}  // namespace zhro
