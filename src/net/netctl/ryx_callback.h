// Calls one client when the console loses its network, when it begins to obtain an address, and
// when it has obtained one. Network control has many more steps (netctl.h). A Wi-Fi link that is
// lost and restored isn't reported. The monitor channel is the client. Results: netctl_error.h.
#pragma once

#include <cstdint>

#include "net/netctl/netctl_error.h"

enum KroNetCtlRyxEventType : int32_t {
  KRO_NET_CTL_RYX_EVENT_DOWN = 1,  // comes only if an address had been obtained
  KRO_NET_CTL_RYX_EVENT_OBTAINING = 2,
  KRO_NET_CTL_RYX_EVENT_OBTAINED = 3,
};

// An event. The monitor channel sends its bytes as they are, so fields that an event doesn't use
// are zero.
struct KroNetCtlRyxCallbackEvent {
  int32_t eventType;  // KroNetCtlRyxEventType
  int32_t errorCode;  // for KRO_NET_CTL_RYX_EVENT_DOWN: why the network is down
  char ipAddress[16];
};
static_assert(sizeof(KroNetCtlRyxCallbackEvent) == 24);

// The client's callback. It runs on network control's thread. If there already is an address when
// the client registers, it runs inside kroNetCtlRegisterCallbackRyx too. It must not register or
// unregister a client.
using KroNetCtlRyxCallback = void (*)(KroNetCtlRyxCallbackEvent event, void* argument);

// Registers the client, of which there can be only one. `handle` is for
// kroNetCtlUnregisterCallbackRyx.
int32_t kroNetCtlRegisterCallbackRyx(KroNetCtlRyxCallback callback, void* argument,
                                     int32_t* handle);
// Removes the client. When this call returns, the callback doesn't run any more.
int32_t kroNetCtlUnregisterCallbackRyx(int32_t handle);
