// Bytes as text and back, in the alphabet of RFC 4648 with "=" padding and no line breaks. No zero
// byte is written. Whether there was room, the writer tells.
#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <string_view>

#include "base/byte_writer.h"

namespace base {

constexpr size_t Base64Length(size_t bytes) { return (bytes + 2) / 3 * 4; }

// 0 to 63; -1 for what is not of the alphabet, "=" too.
int Base64DigitValue(char digit);

void WriteBase64(ByteWriter& out, std::span<const uint8_t> bytes);

// Decodes whole groups of four, up to the first that is padded; `out` may begin where `text` does.
// False if that is not all of `text`, or there was a foreign character: it spoils the bytes that it
// reaches, and decoding goes on.
bool WriteBase64Decoded(ByteWriter& out, std::string_view text);

}  // namespace base
