// Lets companion devices on the local network find the console and wake it, on UDP port 987. What
// they say: responder.h.
#pragma once

#include <cstdint>

// Starts the thread that listens; 0, or the kernel layer's code for a thread that can't be made. It
// needs the settings, and for wake-ups by account the user service and the account manager. While
// the port can't be had, it tries again each second.
int32_t kroDeviceDiscoveryInitialize();
// Stops nothing: the thread listens as long as the process lives.
int32_t kroDeviceDiscoveryTerminate();
