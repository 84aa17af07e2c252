// The DHCP client (RFC 2131): obtains an address for an interface, sets it with the default route
// and the DNS servers, and keeps the lease alive. While no server answers it falls back on an
// address in 169.254.0.0/16 (auto-IP). Results: dhcp_error.h.
//
// Each started interface is a unit of its own; one thread, "KroNetDhcp", serves them all.
// `interface` is a name index (net/libnet/interface_name.h). All calls are safe from any thread.
#pragma once

#include <cstdint>

#include "net/dhcp/dhcp_error.h"
#include "net/libnet/address.h"

enum KroNetDhcpFlag : uint32_t {
  KRO_NET_DHCP_FLAG_OWN_DNS = 0x1,  // the parameter's servers in place of the lease's
  // Leaves the default route and the DNS servers alone, and adds no multicast route for a lease.
  KRO_NET_DHCP_FLAG_ADDRESS_ONLY = 0x2,
  KRO_NET_DHCP_FLAG_NO_RELEASE = 0x4,
  KRO_NET_DHCP_FLAG_AUTOIP_ONLY = 0x8,
  KRO_NET_DHCP_FLAG_AUTOIP_TOO = 0x10,  // at once and beside the lease; not with the one above
  KRO_NET_DHCP_FLAG_NO_DEFAULT_VENDOR_CLASS = 0x20,
};

struct KroNetDhcpParam {
  KroNetInAddr dnsServers[2];
  char hostName[256];             // at most 254 characters; may be empty
  char vendorClass[16];           // at most 14; "KX9" if it is empty
  KroNetInAddr requestedAddress;  // 0 for any
  uint32_t flags;
};
static_assert(sizeof(KroNetDhcpParam) == 288);

enum KroNetDhcpState : int32_t {
  KRO_NET_DHCP_STATE_INIT = 0,
  KRO_NET_DHCP_STATE_SELECTING = 1,   // waits for an offer
  KRO_NET_DHCP_STATE_REQUESTING = 2,  // has taken one; also while it checks the address with ARP
  KRO_NET_DHCP_STATE_BOUND = 3,
  KRO_NET_DHCP_STATE_RENEWING = 4,   // asks its server for more time
  KRO_NET_DHCP_STATE_REBINDING = 5,  // asks any server
};

// In host order. All but the state are 0 without a lease.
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
  KRO_NET_DHCP_AUTOIP_GIVEN_UP = 3,  // for a lease
};

// In host order.
struct KroNetDhcpAutoipInfo {
  int32_t state;
  uint32_t address;
  uint32_t netmask;
};

enum KroNetDhcpEvent : int32_t {
  // The lease is in place; with KRO_NET_DHCP_FLAG_AUTOIP_ONLY, the auto-IP address. It comes again
  // when a renewal has brought another netmask, router or DNS server.
  KRO_NET_DHCP_EVENT_ADDRESS_SET = 0,
  KRO_NET_DHCP_EVENT_STOPPED = 1,
  KRO_NET_DHCP_EVENT_LEASE_EXTENDED = 2,
  KRO_NET_DHCP_EVENT_RENEWING = 3,
  KRO_NET_DHCP_EVENT_REBINDING = 4,
  // The only one with a code: net::dhcp::kAddressInUse, kLeaseLost, or why the interface has not
  // taken an address. The unit then looks for a server again; a lost lease's address stays.
  KRO_NET_DHCP_EVENT_ERROR = 5,
  KRO_NET_DHCP_EVENT_AUTOIP_SET = 6,  // the search for a server goes on
  // Just before 0 and 6. The information calls already tell the new address.
  KRO_NET_DHCP_EVENT_BEFORE_ADDRESS = 7,
};

// Runs with the client's lock held: on its thread, but for KRO_NET_DHCP_EVENT_STOPPED, the last
// one, which comes inside kroNetDhcpStop. It may call the two information calls, but neither start
// nor stop, and must not wait for a thread that is in any call of this header.
using KroNetDhcpCallback = void (*)(void* argument, int32_t event, int32_t code);

// Takes the interface's addresses, the default route and the DNS servers away and begins; the
// callback, which may be null, tells how it goes on. A refused call changes nothing, and one that
// fails leaves nothing running. Stack size and priority make no difference.
int32_t kroNetDhcpStart(int32_t interface, KroNetDhcpCallback callback, void* argument,
                        int32_t stack_size, int32_t priority, const KroNetDhcpParam* parameters);

// Takes away what the unit has set. Giving a lease back takes half a second. Returns how many units
// still run.
int32_t kroNetDhcpStop(int32_t interface);

int32_t kroNetDhcpGetInfo(int32_t interface, KroNetDhcpInfo* info);
int32_t kroNetDhcpGetAutoipInfo(int32_t interface, KroNetDhcpAutoipInfo* info);
