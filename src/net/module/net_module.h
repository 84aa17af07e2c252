// Starts and ends the network as one of the process's services.
#pragma once

#include <cstdint>

// Starts the socket layer, access-point control and network control, and asks the latter two to
// keep the access point and the connection up. The start succeeds even if the settings don't allow
// that, or are wrong.
int32_t netInit();
// Ends network control and access-point control.
int32_t netTerm();
