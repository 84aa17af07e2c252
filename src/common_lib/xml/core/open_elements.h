// The names of a document's open elements, the innermost on top. They lie in one block, so opening
// an element takes no memory of its own.
#pragma once

#include <string_view>

#include "common_lib/xml/core/buffer.h"

namespace zhro {

class OpenElements {
 public:
  // The next element's name, which may come in pieces. Push opens the element.
  [[nodiscard]] bool AppendName(std::string_view piece) { return names_.Append(piece); }
  [[nodiscard]] bool Push();
  void Pop();

  bool empty() const { return opened_ == 0; }
  std::string_view top() const;  // followed by a zero byte

 private:
  Buffer names_;       // each name, a zero byte, the name's size; then what AppendName has gathered
  size_t opened_ = 0;  // bytes of names_ that belong to open elements
};

}  // namespace zhro
