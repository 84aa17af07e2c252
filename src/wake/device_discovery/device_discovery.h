// Lets companion devices on the local network find the console and wake it. They send their
// requests to UDP port 987 (responder.h).
#pragma once

#include <cstdint>

// Starts the thread that listens. Returns 0, or the kernel layer's code if the thread can't be
// made. If the port is taken, the thread tries again every second.
//
// The settings must already be loaded. To wake the console by account, the user service and the
// account manager must be running too.
int32_t kroDeviceDiscoveryInitialize();
// Does nothing: the thread listens until the process ends.
int32_t kroDeviceDiscoveryTerminate();
