// Base64: bytes as text, and back. The alphabet is that of RFC 4648, with "=" as padding and
// without line breaks. No terminating zero is written. If the output has no room for everything,
// the writer's ok() says so.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "base/byte_writer.h"

namespace base {

constexpr size_t Base64Length(size_t bytes) { return (bytes + 2) / 3 * 4; }

void WriteBase64(ByteWriter& out, std::span<const uint8_t> bytes);

// Decodes `text` in groups of four characters and stops after the first padded group. Returns false
// if characters are left over, or if one of them isn't in the alphabet. Decoding continues after
// such a character, but the bytes from its group are wrong. `out` may overwrite `text` if both
// begin at the same address.
bool WriteBase64Decoded(ByteWriter& out, std::string_view text);

}  // namespace base
