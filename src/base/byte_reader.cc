#include "base/byte_reader.h"

namespace base {

std::span<const uint8_t> ByteReader::Block(uint64_t size) {
  if (size > rest_.size()) {
    ok_ = false;
    rest_ = {};
    return {};
  }
  std::span<const uint8_t> block = rest_.first(size);
  rest_ = rest_.subspan(size);
  return block;
}

}  // namespace base
