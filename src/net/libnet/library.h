// The start of the socket layer, through which every service reaches the network. Results:
// net_error.h.
#pragma once

#include <cstdint>

// Starts the socket layer. Until then nearly every call of this folder returns net::kNotStarted.
// Any thread may call it at any time; after the first success further calls do nothing.
//
// The first name server in the device's file "/etc/resolv.conf" becomes the system's DNS server.
// The environment variable RYX_DEVICE must therefore be set (platform/device.h).
int32_t kroNetInit();
// Does nothing: once started, the layer runs until the process ends.
int32_t kroNetTerm();

// Returns a pointer to the calling thread's error number. It is that of the last call that failed
// on this thread, or 205 if that call returned another library's code.
int32_t* kroNetErrnoLoc();
