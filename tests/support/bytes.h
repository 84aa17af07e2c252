// Bytes for tests. base::ToHex turns bytes back into digits.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// Returns the bytes that hexadecimal digits stand for. Spaces between the digits are skipped.
std::vector<uint8_t> FromHex(std::string_view hex);

// Returns bytes that look random but are the same in every run, as long as the size is the same.
std::string RandomBytes(size_t size);
