// Bytes for fixtures. The way back to digits is base::ToHex.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Blanks between the digits are skipped.
std::vector<uint8_t> FromHex(std::string_view hex);

// The same ones for the same size.
std::string RandomBytes(size_t size);
