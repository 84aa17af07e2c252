// The network's place among the services: starts the socket layer, access-point control and network
// control, and asks both to keep their networks up. Whether they do is up to the settings, and no
// failure of the start.
#pragma once

#include <cstdint>

int32_t netInit();
int32_t netTerm();
