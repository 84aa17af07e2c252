// Access-point control runs the console's own Wi-Fi access point on "wlan1", with a DHCP server for
// those who join it, and in retry mode starts it again whenever it fails. Its address is
// 192.168.52.1/24, or 192.168.53.1/24 if the console's connection is in that subnet.
//
// Requests return at once. The work is done on a thread of its own, which tells the callbacks of
// every step. Safe from any thread. Before kroNetApctlInitHul and after kroNetApctlTermHul every
// call gives KRO_NET_APCTL_ERROR_NOT_INITIALIZED. Results: apctl_error.h.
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

// A text ends at its zero byte or with its field.
struct KroNetApctlStartConf {
  uint32_t reserved0;
  char ssid[33];
  uint8_t channel;   // the driver chooses if it is 0, or not allowed
  int32_t security;  // KroNetWifiSecurity, but not KRO_NET_WIFI_SECURITY_WPA_ANY
  char key[65];
  int32_t dhcp_server;  // 0 for none
  uint8_t reserved1[48];
};

// BSSID and channel are known from state 2 on, the rest in state 3. Before that the channel and
// `dhcp_server` read 1.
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

// Runs on the state thread, with the callbacks' lock held: it may call access-point control, but
// must not wait for a later step.
using KroNetApctlCallback = net::CallbackTable::Function;

// Needs the socket layer started.
int32_t kroNetApctlInitHul(uint32_t stack_size, int32_t priority);
// Stops the access point, and returns when the thread has ended. Not for a callback.
int32_t kroNetApctlTermHul();

// Up to 16, called in the order of their ids.
int32_t kroNetApctlRegisterCallbackHul(KroNetApctlCallback callback, void* argument, int32_t* id);
int32_t kroNetApctlUnregisterCallbackHul(int32_t id);

// With the registry's settings, or the caller's, which are copied. Wrong settings are refused here.
// KRO_NET_APCTL_ERROR_BUSY until the access point is stopped, and in retry mode.
int32_t kroNetApctlStartHul();
int32_t kroNetApctlStartWithRetryHul();
int32_t kroNetApctlStartConfHul(const KroNetApctlStartConf* conf);
// Also ends retry mode.
int32_t kroNetApctlStopHul();
// Stops the access point; retry mode then starts it again, and chooses its address anew.
int32_t kroNetApctlRestartHul();

int32_t kroNetApctlGetStateHul(int32_t* state);
// KRO_NET_APCTL_ERROR_NOT_STARTED in state 0, except in retry mode.
int32_t kroNetApctlGetInfoHul(KroNetApctlInfo* info);

// `conflict` is 1 if the address lies in the access point's subnet. The access point has then lost
// its address already, and the caller restarts it when its own is set.
int32_t kroNetApctlCheckIpAddrConflictHul(const KroNetInAddr* address, const KroNetInAddr* netmask,
                                          uint8_t* conflict);
