// Network control's steps (netctl.h), boiled down to three events for one client. A Wi-Fi link that
// is lost and made again gives none. Results: netctl_error.h.
#pragma once

#include <cstdint>

#include "net/netctl/netctl_error.h"

enum KroNetCtlRyxEventType : int32_t {
  KRO_NET_CTL_RYX_EVENT_DOWN = 1,  // only after an address had been obtained
  KRO_NET_CTL_RYX_EVENT_OBTAINING = 2,
  KRO_NET_CTL_RYX_EVENT_OBTAINED = 3,
};

// The monitor channel sends these bytes as they are. What an event doesn't use is zero.
struct KroNetCtlRyxCallbackEvent {
  int32_t eventType;
  int32_t errorCode;  // why the network is down
  char ipAddress[16];
};
static_assert(sizeof(KroNetCtlRyxCallbackEvent) == 24);

// Runs as one of network control's callbacks; for an address that is there already, inside the
// registration. It neither registers nor unregisters.
using KroNetCtlRyxCallback = void (*)(KroNetCtlRyxCallbackEvent event, void* argument);

int32_t kroNetCtlRegisterCallbackRyx(KroNetCtlRyxCallback callback, void* argument,
                                     int32_t* handle);
// When it returns, the callback runs no more.
int32_t kroNetCtlUnregisterCallbackRyx(int32_t handle);
