// The DHCP client (RFC 2131). It obtains an address for an interface, sets it together with the
// default route and the DNS servers, and keeps the lease alive. While no server answers, it keeps
// asking, and in the meantime uses an address in 169.254.0.0/16 (auto-IP). net/README.md says how
// long each step takes. Results: dhcp_error.h.
//
// Each started interface has a unit of its own; one thread, "KroNetDhcp", serves them all.
// `interface` is a name index (net/libnet/interface_name.h). All calls are safe from any thread.
#pragma once

#include <cstdint>

#include "net/dhcp/dhcp_error.h"
#include "net/libnet/address.h"

enum KroNetDhcpFlag : uint32_t {
  // Sets the DNS servers of KroNetDhcpParam instead of those that the DHCP server sends.
  KRO_NET_DHCP_FLAG_OWN_DNS = 0x1,
  // For a lease, sets only the address. The default route and the DNS servers stay as they are, and
  // no multicast route is added.
  KRO_NET_DHCP_FLAG_ADDRESS_ONLY = 0x2,
  // Doesn't give the lease back at the end, so the server keeps the address for the console.
  KRO_NET_DHCP_FLAG_NO_RELEASE = 0x4,
  // Asks no server, and takes an auto-IP address at once.
  KRO_NET_DHCP_FLAG_AUTOIP_ONLY = 0x8,
  // Takes an auto-IP address at once, and keeps it beside that of the lease. This flag and
  // KRO_NET_DHCP_FLAG_AUTOIP_ONLY exclude each other.
  KRO_NET_DHCP_FLAG_AUTOIP_TOO = 0x10,
  // Sends no vendor class if `vendorClass` is empty.
  KRO_NET_DHCP_FLAG_NO_DEFAULT_VENDOR_CLASS = 0x20,
};

struct KroNetDhcpParam {
  KroNetInAddr dnsServers[2];
  char hostName[256];             // at most 254 characters; may be empty
  char vendorClass[16];           // at most 14; "KX9" if it is empty
  KroNetInAddr requestedAddress;  // 0 if any address will do
  uint32_t flags;                 // KroNetDhcpFlag
};
static_assert(sizeof(KroNetDhcpParam) == 288);

enum KroNetDhcpState : int32_t {
  KRO_NET_DHCP_STATE_INIT = 0,
  KRO_NET_DHCP_STATE_SELECTING = 1,   // waits for an offer
  KRO_NET_DHCP_STATE_REQUESTING = 2,  // has accepted an offer, or asks if the address is free
  KRO_NET_DHCP_STATE_BOUND = 3,       // has a lease
  KRO_NET_DHCP_STATE_RENEWING = 4,    // asks the lease's server to extend it
  KRO_NET_DHCP_STATE_REBINDING = 5,   // asks all servers to extend it
};

// The state of a unit and its lease. Without a lease everything but the state is 0. Addresses are
// in host order.
struct KroNetDhcpInfo {
  int32_t state;
  uint32_t leaseTime;  // seconds
  uint32_t serverId;
  uint32_t address;
  uint32_t netmask;
};

enum KroNetDhcpAutoipState : int32_t {
  KRO_NET_DHCP_AUTOIP_OFF = 0,
  KRO_NET_DHCP_AUTOIP_PROBING = 1,
  KRO_NET_DHCP_AUTOIP_CONFIGURED = 2,
  KRO_NET_DHCP_AUTOIP_GIVEN_UP = 3,  // ended, because there is a lease now
};

// The state of the search for an auto-IP address. Addresses are in host order.
struct KroNetDhcpAutoipInfo {
  int32_t state;
  uint32_t address;
  uint32_t netmask;
};

enum KroNetDhcpEvent : int32_t {
  // The lease's address is set; with KRO_NET_DHCP_FLAG_AUTOIP_ONLY, the auto-IP address. The event
  // comes again when a renewal has brought another netmask, router or DNS server.
  KRO_NET_DHCP_EVENT_ADDRESS_SET = 0,
  KRO_NET_DHCP_EVENT_STOPPED = 1,
  KRO_NET_DHCP_EVENT_LEASE_EXTENDED = 2,
  KRO_NET_DHCP_EVENT_RENEWING = 3,
  KRO_NET_DHCP_EVENT_REBINDING = 4,
  // Something has gone wrong, and the unit looks for a server again. The code is
  // net::dhcp::kAddressInUse, kLeaseLost, or the reason why the address couldn't be set. No other
  // event has a code. After kLeaseLost the interface still has the old address.
  KRO_NET_DHCP_EVENT_ERROR = 5,
  // An auto-IP address is set. The client still looks for a server.
  KRO_NET_DHCP_EVENT_AUTOIP_SET = 6,
  // An address is about to be set. kroNetDhcpGetInfo and kroNetDhcpGetAutoipInfo already report it.
  KRO_NET_DHCP_EVENT_BEFORE_ADDRESS = 7,
};

// Called for every event. `code` is 0, except for KRO_NET_DHCP_EVENT_ERROR. The callback runs on
// the client's thread; only the last event, KRO_NET_DHCP_EVENT_STOPPED, comes on the thread that
// calls kroNetDhcpStop.
//
// The client's lock is held during the call. The callback may call kroNetDhcpGetInfo and
// kroNetDhcpGetAutoipInfo, but must not start or stop a unit, or wait for a thread that may be in a
// call of this header.
using KroNetDhcpCallback = void (*)(void* argument, int32_t event, int32_t code);

// Starts a unit for an interface: deletes the interface's addresses, the default route and the DNS
// servers (with KRO_NET_DHCP_FLAG_ADDRESS_ONLY, only the addresses), and begins to look for a
// server. It returns immediately; the callback, which may be null, reports the progress. If the
// arguments are refused, nothing changes; after any other failure nothing is left running. The
// stack size and the priority are ignored.
int32_t kroNetDhcpStart(int32_t interface, KroNetDhcpCallback callback, void* argument,
                        int32_t stack_size, int32_t priority, const KroNetDhcpParam* parameters);

// Stops the unit, and removes the addresses, routes and DNS servers that it has set. If the lease
// is given back to its server, that takes half a second. Returns how many units are still running.
int32_t kroNetDhcpStop(int32_t interface);

namespace net::dhcp {

// Checks whether an interface's lease is still valid. Call this when a lost link has come back,
// because it may lead to another network now. If the lease isn't valid there, it is lost: the
// callback gets kLeaseLost, and the unit looks for a server again. Does nothing if there is no
// unit, or if it has no lease.
void ConfirmLease(int32_t interface);

}  // namespace net::dhcp

// Reads the state of an interface's unit, and its lease.
int32_t kroNetDhcpGetInfo(int32_t interface, KroNetDhcpInfo* info);
// Reads the state of an interface's search for an auto-IP address, and that address.
int32_t kroNetDhcpGetAutoipInfo(int32_t interface, KroNetDhcpAutoipInfo* info);
