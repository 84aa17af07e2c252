// The JSON library of this process: it works on a heap of its own.
#pragma once

#include <cstdint>

// Starts the library, before any service that uses it; nothing stops it.
int32_t jsonInit();
