// Callbacks for what happens to an interface (platform/net/interface_events.h has the events).
// Results: net_error.h.
//
// A callback belongs to the thread that created it: only that thread waits for it, reads its error
// and destroys it. `interface` is a name index (interface_name.h), or -1 for the coming and going
// of interfaces.
#pragma once

#include <cstdint>

#include "platform/net/interface_events.h"

// Runs inside kroNetEventCallbackWaitCB with the library lock held. Returns the events that are to
// stay pending.
using KroNetEventCallback = uint64_t (*)(int32_t interface, uint64_t events, void* argument,
                                         void* wait_parameter);

// One for each interface and thread, and four for an interface. An interface that isn't there is
// accepted: its events begin when the same thread's callback for -1 has seen it appear.
int32_t kroNetEventCallbackCreate(int32_t interface, KroNetEventCallback callback, void* argument,
                                  int32_t flags);
int32_t kroNetEventCallbackDestroy(int32_t interface, int32_t flags);

// Runs the calling thread's callbacks that have events; if none has, waits up to `timeout`
// microseconds for one. 0 when a callback ran or the time is over, net::kNotPresent when there was
// no event and no time, net::kNoEntry when the thread has no callback of a present interface.
int32_t kroNetEventCallbackWaitCB(int32_t timeout, void* wait_parameter, int32_t flags);

// The error code that came with the callback's last events.
int32_t kroNetEventCallbackGetError(int32_t interface, int32_t* error, int32_t flags);
