// Access-point control runs the console's own Wi-Fi access point on "wlan1", with a DHCP server for
// the devices that join it. In retry mode it starts the access point again whenever that fails. The
// address is 192.168.52.1/24, or 192.168.53.1/24 if the console's connection is in that subnet.
//
// Requests return immediately. A thread does the work, and calls the callbacks at every step. All
// calls are safe from any thread. Before kroNetApctlInitHul and after kroNetApctlTermHul each of
// them returns KRO_NET_APCTL_ERROR_NOT_INITIALIZED. Results: apctl_error.h.
#pragma once

#include <cstdint>

#include "net/apctl/apctl_error.h"
#include "net/libnet/address.h"
#include "net/porting/callback_table.h"
#include "net/porting/wifi_security.h"

enum KroNetApctlState : int32_t {
  KRO_NET_APCTL_STATE_STOPPED = 0,
  KRO_NET_APCTL_STATE_APSTARTING = 1,
  KRO_NET_APCTL_STATE_LANSETTING = 2,
  KRO_NET_APCTL_STATE_STARTED = 3,
};

enum KroNetApctlCause : int32_t {
  KRO_NET_APCTL_CAUSE_STOP_REQUEST = 0,
  KRO_NET_APCTL_CAUSE_START_REQUEST = 1,
  KRO_NET_APCTL_CAUSE_AP_UP = 2,
  KRO_NET_APCTL_CAUSE_LAN_SET = 3,
  KRO_NET_APCTL_CAUSE_ERROR = 4,  // the value is the error
  KRO_NET_APCTL_CAUSE_RETRY = 5,
  KRO_NET_APCTL_CAUSE_RESTART_REQUEST = 6,
};

// The settings of an access point. A text ends at its zero byte or at the end of its field.
struct KroNetApctlStartConf {
  uint32_t reserved0;
  char ssid[33];
  uint8_t channel;   // if it is 0 or not allowed, the driver chooses one
  int32_t security;  // KroNetWifiSecurity, but not KRO_NET_WIFI_SECURITY_WPA_ANY
  char key[65];
  int32_t dhcp_server;  // 0 for no DHCP server
  uint8_t reserved1[48];
};

// Information about the access point. The SSID and the security are always known, the BSSID and the
// channel from the state LANSETTING on, and the rest in the state STARTED. Until they are known,
// `channel` and `dhcp_server` are 1, and the other fields are 0.
struct KroNetApctlInfo {
  KroNetEtherAddr bssid;
  char ssid[33];
  uint8_t channel;
  int32_t security;
  uint8_t dhcp_server;
  char address[16];
  char netmask[16];
  uint8_t reserved[3];
};

// Called at every step with the old state, the new state, the cause, and a value that depends on
// the cause. The callback runs on the state thread, with the lock of the callbacks held. It may
// call access-point control, but must not wait for a later step.
using KroNetApctlCallback = net::CallbackTable::Function;

// Starts access-point control, which then waits for a request. The socket layer must be started.
// The stack size and the priority are those of its thread.
int32_t kroNetApctlInitHul(uint32_t stack_size, int32_t priority);
// Stops the access point, and returns when the thread has ended. A callback must not call it.
int32_t kroNetApctlTermHul();

// Adds a callback and writes its id into `id`. There can be 16; they are called in the order of
// their ids.
int32_t kroNetApctlRegisterCallbackHul(KroNetApctlCallback callback, void* argument, int32_t* id);
// Removes a callback. When this call returns, the callback doesn't run any more.
int32_t kroNetApctlUnregisterCallbackHul(int32_t id);

// Starts the access point with the console's settings. Returns an error if they are wrong, or
// KRO_NET_APCTL_ERROR_BUSY if the access point isn't stopped or retry mode is on.
int32_t kroNetApctlStartHul();
// Starts the access point like kroNetApctlStartHul, and turns retry mode on: whenever it fails, it
// is started again, until somebody calls kroNetApctlStopHul.
int32_t kroNetApctlStartWithRetryHul();
// Starts the access point with the caller's settings, which are copied. Fails in the same cases as
// kroNetApctlStartHul.
int32_t kroNetApctlStartConfHul(const KroNetApctlStartConf* conf);
// Stops the access point, and turns retry mode off.
int32_t kroNetApctlStopHul();
// Stops the access point. Despite the name of this call, the access point starts again only in
// retry mode, and then chooses its address again.
int32_t kroNetApctlRestartHul();

// Reads the state: a KroNetApctlState.
int32_t kroNetApctlGetStateHul(int32_t* state);
// Reads information about the access point. Returns KRO_NET_APCTL_ERROR_NOT_STARTED while it is
// stopped, except in retry mode.
int32_t kroNetApctlGetInfoHul(KroNetApctlInfo* info);

// Keeps the console's connection and the access point out of each other's subnet. Sets `conflict`
// to 1 if the given address is in the access point's subnet, and otherwise to 0. Despite its name,
// the call doesn't only check: if there is a conflict, it removes the access point's address. The
// caller then has to set its own address, and to call kroNetApctlRestartHul.
int32_t kroNetApctlCheckIpAddrConflictHul(const KroNetInAddr* address, const KroNetInAddr* netmask,
                                          uint8_t* conflict);
