// Random numbers that nobody can predict, good enough for keys.
#pragma once

#include <chrono>
#include <cstdint>
#include <span>

namespace platform {

// Fills `bytes` with random bytes. This can't fail.
void FillRandom(std::span<uint8_t> bytes);

uint32_t RandomNumber();

// Returns `pause` plus a random extra time, which is at most half of `pause`. Wait for such a pause
// before you retry anything that needs a server. Otherwise all consoles that lose the server at the
// same moment would also come back at the same moment, and bring it down again.
std::chrono::milliseconds Spread(std::chrono::milliseconds pause);

}  // namespace platform
