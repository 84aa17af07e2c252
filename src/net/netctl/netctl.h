// Network control keeps the console connected: it brings the interface up, joins the access point,
// and obtains an address. In retry mode it starts again whenever the connection breaks.
//
// Requests return immediately. A thread does the work, and calls the callbacks at every step. All
// calls are safe from any thread. Before kroNetCtlInitHul and after kroNetCtlTermHul each of them
// returns KRO_NET_CTL_ERROR_NOT_INITIALIZED and writes nothing. Results: netctl_error.h.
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
  KRO_NET_CTL_CAUSE_SCAN_DONE = 0,  // the state hasn't changed; the value is the scan's result
  KRO_NET_CTL_CAUSE_DISCONNECT_REQUEST = 1,
  KRO_NET_CTL_CAUSE_CONNECT_REQUEST = 2,
  KRO_NET_CTL_CAUSE_LINK_UP = 3,
  KRO_NET_CTL_CAUSE_IP_OBTAINED = 4,
  KRO_NET_CTL_CAUSE_ERROR = 5,  // the value is the error
  KRO_NET_CTL_CAUSE_LINK_LOST = 6,
  KRO_NET_CTL_CAUSE_RETRY = 7,
};

// What kroNetCtlGetInfoHul can be asked for. The comment after each code is the member of
// KroNetCtlInfo that is filled in.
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

// An answer of kroNetCtlGetInfoHul. Texts end with a zero byte.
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

// How much the connection's interface has sent and received.
struct KroNetCtlIfStat {
  int32_t device;  // KroNetCtlDevice
  uint32_t reserved;
  uint64_t sent_bytes;
  uint64_t received_bytes;
};

// Keeps the console's connection and its own access point out of each other's subnet. Network
// control calls these two functions of access-point control.
struct KroNetCtlApctlHooks {
  // Called before an address is set, and again afterwards. Sets `conflict` to 1 if the access point
  // was in that subnet, and has therefore given up its own address.
  int32_t (*check_conflict)(const KroNetInAddr* address, const KroNetInAddr* netmask,
                            uint8_t* conflict);
  // Called after a conflict, once the connection has its address.
  int32_t (*restart_ap)();
};

// Called at every step with the old state, the new state, the cause, and a value that depends on
// the cause. The callback runs on the state thread, with the lock of the callbacks held. It may
// call network control, but must not wait for a later step.
using KroNetCtlCallback = net::CallbackTable::Function;

// Starts network control, which then waits for a request. The socket layer must be started. The
// stack sizes and priorities are those of the two state threads, for IPv4 and IPv6. `hooks` may be
// null.
int32_t kroNetCtlInitHul(uint32_t stack_size, int32_t priority, uint32_t stack_size6,
                         int32_t priority6, const KroNetCtlApctlHooks* hooks);
// Disconnects, and returns when the threads have ended. A callback must not call it.
int32_t kroNetCtlTermHul();

// Adds a callback and writes its id into `id`. There can be 16; they are called in the order of
// their ids.
int32_t kroNetCtlRegisterCallbackHul(KroNetCtlCallback callback, void* argument, int32_t* id);
// Removes a callback. When this call returns, the callback doesn't run any more.
int32_t kroNetCtlUnregisterCallbackHul(int32_t id);

// Connects with the console's settings. Returns an error if they are wrong, or
// KRO_NET_CTL_ERROR_BUSY if the last connection hasn't ended yet or retry mode is on.
int32_t kroNetCtlConnectHul();
// Connects like kroNetCtlConnectHul, and turns retry mode on: whenever the connection ends, network
// control connects again, until somebody calls kroNetCtlDisconnectHul.
int32_t kroNetCtlConnectWithRetryHul();
// Connects with the caller's settings, which are copied. Fails in the same cases as
// kroNetCtlConnectHul.
int32_t kroNetCtlConnectConfHul(const KroNetCtlConnectConf* conf);
// Disconnects, and turns retry mode off.
int32_t kroNetCtlDisconnectHul();

// Reads the state: a KroNetCtlState.
int32_t kroNetCtlGetStateHul(int32_t* state);
// Reads the state, like kroNetCtlGetStateHul. Games may call this one too.
int32_t kroNetCtlGetState(int32_t* state);

// Answers a question about the connection. `code` is a KroNetCtlInfoCode. `info` is a
// KroNetCtlInfo, or just the member that belongs to the code: nothing else is written.
//
// There are answers from the first step of a connection to its end, and in retry mode at any time.
// Otherwise the result is KRO_NET_CTL_ERROR_NOT_CONNECTED.
int32_t kroNetCtlGetInfoHul(int32_t code, void* info);
// Reads the counters of the connection's interface, or returns KRO_NET_CTL_ERROR_NOT_CONNECTED.
int32_t kroNetCtlGetIfStatHul(KroNetCtlIfStat* statistics);
// Sets `enabled` to 1 if the settings allow the console to use the network, and otherwise to 0.
int32_t kroNetCtlGetNetFlagIntHul(int32_t* enabled);

// Disconnects on behalf of a process, and remembers that process. Despite its name it doesn't keep
// anybody from connecting again.
int32_t kroNetCtlFreezeLibnetctlHul(int32_t process_id);
// Forgets the process that kroNetCtlFreezeLibnetctlHul has remembered. Despite its name it doesn't
// bring the connection back.
int32_t kroNetCtlUnfreezeLibnetctlHul();
// Tells network control that a process has ended. If kroNetCtlFreezeLibnetctlHul has remembered
// that process, this forgets it.
int32_t kroNetCtlNotifyProcessExitHul(int32_t process_id);
