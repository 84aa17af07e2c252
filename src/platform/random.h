// Random numbers that nobody can predict, good enough for keys.
#pragma once

#include <cstdint>
#include <span>

namespace platform {

// Fills `bytes` with random bytes. This can't fail.
void FillRandom(std::span<uint8_t> bytes);

uint32_t RandomNumber();

}  // namespace platform
