// The start of the socket layer, through which every service reaches the network. Results:
// net_error.h.
#pragma once

#include <cstdint>

// Before it, nearly every call of this folder gives net::kNotStarted. Any thread may call it, any
// number of times; the first call counts. Needs a device (platform/device.h): it takes the first
// name server of "/etc/resolv.conf".
int32_t kroNetInit();
// Does nothing: once started, the layer stays.
int32_t kroNetTerm();

// The calling thread's cell for the error number of its last failed call; 205 after a code of
// another library.
int32_t* kroNetErrnoLoc();
