// Starts the JSON library.
#pragma once

#include <cstdint>

// Gives the JSON library a heap of 1 MiB, which all services share. The module table calls this
// before it starts a service that uses JSON. Nothing ever stops the library. Returns 0 or a
// negative code.
int32_t jsonInit();
