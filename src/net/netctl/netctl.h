// Network control keeps the console's connection: brings the interface up, joins the access point,
// obtains an address, and in retry mode does so again whenever the connection breaks.
//
// Requests return at once. The work is done on a thread of its own, which tells the callbacks of
// every step. Safe from any thread. Before kroNetCtlInitHul and after kroNetCtlTermHul every call
// gives KRO_NET_CTL_ERROR_NOT_INITIALIZED and writes nothing. Results: netctl_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/address.h"
#include "net/netctl/connect_conf.h"
#include "net/netctl/netctl_error.h"
#include "net/porting/callback_table.h"

enum KroNetCtlState : int32_t {
  KRO_NET_CTL_STATE_DISCONNECTED = 0,
  KRO_NET_CTL_STATE_CONNECTING = 1,
  KRO_NET_CTL_STATE_IPOBTAINING = 2,
  KRO_NET_CTL_STATE_IPOBTAINED = 3,
};

enum KroNetCtlCause : int32_t {
  KRO_NET_CTL_CAUSE_SCAN_DONE = 0,  // the state stays; the value is the scan's result
  KRO_NET_CTL_CAUSE_DISCONNECT_REQUEST = 1,
  KRO_NET_CTL_CAUSE_CONNECT_REQUEST = 2,
  KRO_NET_CTL_CAUSE_LINK_UP = 3,
  KRO_NET_CTL_CAUSE_IP_OBTAINED = 4,
  KRO_NET_CTL_CAUSE_ERROR = 5,  // the value is the error
  KRO_NET_CTL_CAUSE_LINK_LOST = 6,
  KRO_NET_CTL_CAUSE_RETRY = 7,
};

// Beside each code, the member of KroNetCtlInfo that it fills in.
enum KroNetCtlInfoCode : int32_t {
  KRO_NET_CTL_INFO_DEVICE = 1,           // number: KroNetCtlDevice
  KRO_NET_CTL_INFO_ETHER_ADDR = 2,       // ether_addr
  KRO_NET_CTL_INFO_MTU = 3,              // number
  KRO_NET_CTL_INFO_LINK = 4,             // number: 1 while the link is up
  KRO_NET_CTL_INFO_BSSID = 5,            // ether_addr
  KRO_NET_CTL_INFO_SSID = 6,             // ssid
  KRO_NET_CTL_INFO_WIFI_SECURITY = 7,    // number: KroNetWifiSecurity
  KRO_NET_CTL_INFO_RSSI_DBM = 8,         // number
  KRO_NET_CTL_INFO_RSSI_PERCENTAGE = 9,  // byte
  KRO_NET_CTL_INFO_CHANNEL = 10,         // byte
  KRO_NET_CTL_INFO_IP_METHOD = 11,       // number: KroNetCtlIpMethod
  KRO_NET_CTL_INFO_DHCP_HOST_NAME = 12,  // host_name
  KRO_NET_CTL_INFO_PPPOE_USER = 13,      // user_name
  KRO_NET_CTL_INFO_IP_ADDRESS = 14,      // address
  KRO_NET_CTL_INFO_NETMASK = 15,         // address
  KRO_NET_CTL_INFO_DEFAULT_ROUTE = 16,   // address
  KRO_NET_CTL_INFO_PRIMARY_DNS = 17,     // address
  KRO_NET_CTL_INFO_SECONDARY_DNS = 18,   // address
  KRO_NET_CTL_INFO_PROXY_ENABLED = 19,   // number: 0 or 1
  KRO_NET_CTL_INFO_PROXY_SERVER = 20,    // host_name
  KRO_NET_CTL_INFO_PROXY_PORT = 21,      // port
  KRO_NET_CTL_INFO_WIFI_MODE = 23,       // number: KroNetCtlWifiMode
};

// Texts are terminated.
union KroNetCtlInfo {
  int32_t number;
  uint16_t port;
  uint8_t byte;
  KroNetEtherAddr ether_addr;
  char address[16];
  char ssid[33];
  char user_name[128];
  char host_name[256];
};

struct KroNetCtlIfStat {
  int32_t device;
  uint32_t reserved;
  uint64_t sent_bytes;
  uint64_t received_bytes;
};

// How the console's address and the subnet of its own access point stay apart. The first is asked
// before an address is set; if it has seen a conflict, the second is called afterwards.
struct KroNetCtlApctlHooks {
  int32_t (*check_conflict)(const KroNetInAddr* address, const KroNetInAddr* netmask,
                            uint8_t* conflict);
  int32_t (*restart_ap)();
};

// Runs on the state thread, with the callbacks' lock held: it may call network control, but must
// not wait for a later step.
using KroNetCtlCallback = net::CallbackTable::Function;

// Needs the socket layer started. The sizes and priorities are those of the IPv4 and the IPv6 state
// thread. `hooks` may be null.
int32_t kroNetCtlInitHul(uint32_t stack_size, int32_t priority, uint32_t stack_size6,
                         int32_t priority6, const KroNetCtlApctlHooks* hooks);
// Disconnects, and returns when the threads have ended. Not for a callback.
int32_t kroNetCtlTermHul();

// Up to 16, called in the order of their ids.
int32_t kroNetCtlRegisterCallbackHul(KroNetCtlCallback callback, void* argument, int32_t* id);
int32_t kroNetCtlUnregisterCallbackHul(int32_t id);

// With the registry's settings, or the caller's, which are copied. Wrong settings are refused here.
// KRO_NET_CTL_ERROR_BUSY until the last connection has ended, and in retry mode.
int32_t kroNetCtlConnectHul();
int32_t kroNetCtlConnectWithRetryHul();
int32_t kroNetCtlConnectConfHul(const KroNetCtlConnectConf* conf);
// Also ends retry mode.
int32_t kroNetCtlDisconnectHul();

int32_t kroNetCtlGetStateHul(int32_t* state);
int32_t kroNetCtlGetState(int32_t* state);

// `info` is a KroNetCtlInfo, or just the member that belongs to the code: nothing else is written.
// Answers from the first step of a connection to its end, and all the time in retry mode; otherwise
// KRO_NET_CTL_ERROR_NOT_CONNECTED.
int32_t kroNetCtlGetInfoHul(int32_t code, void* info);
int32_t kroNetCtlGetIfStatHul(KroNetCtlIfStat* statistics);
// 1 if the settings allow the network, else 0.
int32_t kroNetCtlGetNetFlagIntHul(int32_t* enabled);

// Freezing disconnects; it doesn't keep anybody from connecting again. The end of the freezing
// process unfreezes.
int32_t kroNetCtlFreezeLibnetctlHul(int32_t process_id);
int32_t kroNetCtlUnfreezeLibnetctlHul();
int32_t kroNetCtlNotifyProcessExitHul(int32_t process_id);
