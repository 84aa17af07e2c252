#include "common_lib/xml/core/open_elements.h"

#include <cstdint>
#include <cstring>

namespace zhro {

namespace {

using Size = uint32_t;
constexpr size_t kTail = 1 + sizeof(Size);  // the zero byte and the size after each name

}  // namespace

bool OpenElements::Push() {
  const auto size = static_cast<Size>(names_.size() - opened_);
  char tail[kTail] = {};
  memcpy(tail + 1, &size, sizeof(size));
  if (!names_.Append({tail, sizeof(tail)})) return false;
  opened_ = names_.size();
  return true;
}

void OpenElements::Pop() {
  opened_ -= top().size() + kTail;
  names_.set_size(opened_);
}

std::string_view OpenElements::top() const {
  Size size;
  memcpy(&size, names_.data() + opened_ - sizeof(size), sizeof(size));
  return {names_.data() + opened_ - kTail - size, size};
}

}  // namespace zhro
