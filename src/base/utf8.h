// UTF-8, including its old long form for numbers that are larger than any of Unicode's.
#pragma once

#include <cstddef>
#include <cstdint>

namespace base {

// Writes a character to `out` and returns its size: 1 to 6 bytes. Returns 0 and writes nothing for
// a code point over 0x7FFFFFFF.
size_t EncodeUtf8(uint32_t code_point, char* out);

}  // namespace base
