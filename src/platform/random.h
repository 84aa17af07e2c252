// Numbers that nobody can predict: keys, nonces, seeds.
#pragma once

#include <cstdint>
#include <span>

namespace platform {

// Always fills all of `bytes`.
void FillRandom(std::span<uint8_t> bytes);

uint32_t RandomNumber();

}  // namespace platform
