// The names of the elements that have a start tag but no end tag yet. The parser needs them to
// check the end tags. All names are in one block of memory, so a start tag rarely needs new memory.
#pragma once

#include <string_view>

#include "common_lib/xml/core/buffer.h"

namespace zhro {

class OpenElements {
 public:
  // Adds a piece to the name of the next element. Returns false if there is no memory.
  [[nodiscard]] bool AppendName(std::string_view piece) { return names_.Append(piece); }
  // Opens the element whose name AppendName has gathered. Returns false if there is no memory.
  [[nodiscard]] bool Push();
  // Closes the innermost element.
  void Pop();

  bool empty() const { return opened_ == 0; }
  // Returns the name of the innermost element. A zero byte follows it.
  std::string_view top() const;

 private:
  // For each open element: its name, a zero byte and the size of the name. After them comes the
  // name that AppendName is gathering.
  Buffer names_;
  // How many bytes of `names_` belong to open elements.
  size_t opened_ = 0;
};

}  // namespace zhro
