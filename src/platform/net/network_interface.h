// Network interfaces: their state, addresses and counters.
//
// The loopback interface is called "lo0", all others as on the host. Addresses are IPv4 in network
// order.
//
// Changes need a network that is the process's own, so that the host never loses its addresses:
// device.conf names it in the setting "own_network", as lab/network writes it. In any other network
// every call that changes something, here and in the other network headers, gives -kNotPermitted.
#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "platform/errors.h"

namespace platform {

struct InterfaceAddress {
  uint32_t address = 0;
  uint32_t peer = 0;  // of a point-to-point link
  uint32_t broadcast = 0;
  uint32_t netmask = 0;
};

struct InterfaceCounters {
  uint64_t bytes;
  uint64_t packets;
  uint64_t broadcast_bytes;  // the host doesn't count broadcasts: always 0
  uint64_t broadcast_packets;
  uint64_t multicast_bytes;  // always 0
  uint64_t multicast_packets;
  uint64_t dropped;
  uint64_t errors;
};

enum InterfaceFlag : uint32_t {
  kUpFlag = 0x1,
  kBroadcastFlag = 0x2,
  kLoopbackFlag = 0x8,
  kPointToPointFlag = 0x10,
  kRunningFlag = 0x40,
  kMulticastFlag = 0x8000,
};
enum InterfaceType : int32_t {
  kOtherType = 0,
  kEthernet = 1,
  kWifi = 2,
  kBluetooth = 3,
  kPhone = 4
};

struct InterfaceRecord {
  char name[16];
  char lower_name[16];  // what a point-to-point link runs over
  int32_t index;
  uint32_t reserved0;
  InterfaceAddress addresses[2];
  uint32_t flags;
  int32_t type;
  uint8_t hardware_address[6];
  uint8_t reserved1[2];
  int32_t mtu;
  int32_t largest_mtu;
  InterfaceCounters sent;
  InterfaceCounters received;
  // Traffic emulation, which doesn't exist here: zeros.
  uint64_t reserved2;
  uint64_t emulated_sent0;
  uint64_t reserved3[4];
  uint64_t emulated_sent1;
  uint64_t reserved4[2];
  uint64_t emulated_received0;
  uint64_t reserved5[4];
  uint64_t emulated_received1;
  uint64_t reserved6;
  uint32_t link_status;  // Ethernet: bit 0 link present; 67 is 1000BaseT in full duplex
  uint32_t reserved7;
  int32_t up_seconds;  // since this process first saw the interface up
  // Rates in bits per second: zeros.
  int32_t send_rate0;
  int32_t receive_rate0;
  int32_t send_rate1;
  int32_t receive_rate1;
  uint8_t reserved8[100];
};
static_assert(sizeof(InterfaceRecord) == 480);

// Whether the interface is up and its cable has another end that is up too.
inline bool HasLink(const InterfaceRecord& record) {
  constexpr uint32_t kBoth = kUpFlag | kRunningFlag;
  return (record.flags & kBoth) == kBoth;
}

// Fills in records in the order of the interface indexes and returns how many; without room for any
// it returns how many there are.
int32_t ListInterfaces(std::span<InterfaceRecord> records);

// The record of one; -kNotConfigured if there is no such interface.
int32_t GetInterface(const char* name, InterfaceRecord* record);
// The index, more than 0; -kNotConfigured if there is no such interface, -kNoBuffers if the host
// has no socket left to ask with.
int32_t GetInterfaceIndex(const char* name);
// Empty if no interface has that index.
std::string GetInterfaceName(int32_t index);

// Bringing an interface down also removes its routes. A success posts kInterfaceUp or
// kInterfaceDown (interface_events.h) before it returns; after a failure no event comes.
int32_t SetInterfaceUp(const char* name, bool up);
int32_t SetInterfaceMtu(const char* name, int32_t mtu);

// The netmask of 8, 16 or 24 bits that the first two bits of an address stand for.
uint32_t NetmaskOfClass(uint32_t address);

// Adds one more address. Peer and broadcast address count if they aren't 0. A netmask of 0 is that
// of the address's class. Adding 0.0.0.0 means "no address yet": it succeeds and changes nothing.
// -kExists if the interface has the address already.
int32_t AddInterfaceAddress(const char* name, const InterfaceAddress& address);
// Removes one address, the last of those that there are; -kAddressNotAvailable if there is none.
int32_t DeleteInterfaceAddress(const char* name);

}  // namespace platform
