// UTF-8, in the long form too that goes beyond what Unicode has assigned.
#pragma once

#include <cstddef>
#include <cstdint>

namespace base {

// Writes a character of 1 to 6 bytes and returns how many; 0 for a code point over 0x7FFFFFFF.
size_t EncodeUtf8(uint32_t code_point, char* out);

}  // namespace base
