// Callbacks for what happens to an interface: it goes up or down, or a cable is pulled
// (platform/net/interface_events.h has the events). Results: net_error.h.
//
// A callback belongs to the thread that created it. Only that thread can wait for it, read its
// error and destroy it. `interface` is a name index (interface_name.h), or KRO_NET_IF_ALL to learn
// which interfaces appear and disappear. `flags` is 0 in every call.
#pragma once

#include <cstdint>

#include "platform/net/interface_events.h"

// The callback runs inside kroNetEventCallbackWaitCB, on the thread that calls that function, with
// the library lock held. `events` are the events that have come in; the callback returns those that
// have to be reported again. `wait_parameter` is the one that was passed to
// kroNetEventCallbackWaitCB.
using KroNetEventCallback = uint64_t (*)(int32_t interface, uint64_t events, void* argument,
                                         void* wait_parameter);

// Creates the calling thread's callback for an interface. A thread can have one for each interface,
// and an interface can have four. If the interface isn't there yet, its events begin when it
// appears, provided that the thread has a callback for KRO_NET_IF_ALL too.
int32_t kroNetEventCallbackCreate(int32_t interface, KroNetEventCallback callback, void* argument,
                                  int32_t flags);
int32_t kroNetEventCallbackDestroy(int32_t interface, int32_t flags);

// Runs the calling thread's callbacks that have events. If there is no event yet, it first waits up
// to `timeout` microseconds for one.
//
// Returns 0 when a callback ran or the time is up, net::kNotPresent if there was no event and
// `timeout` is 0, and net::kNoEntry if the thread has no callback for an interface that is there.
int32_t kroNetEventCallbackWaitCB(int32_t timeout, void* wait_parameter, int32_t flags);

// Reads the error code that came with the last events of the calling thread's callback.
int32_t kroNetEventCallbackGetError(int32_t interface, int32_t* error, int32_t flags);
