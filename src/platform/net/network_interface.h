// Network interfaces: their state, addresses and counters. They are those of the host, with the
// same names; only the loopback interface is called "lo0". Addresses are IPv4 in network order.
//
// The process changes a network only if the network belongs to it, so that it never removes the
// host's addresses. The setting "own_network" in device.conf names that network; lab/network writes
// the line. In any other network all calls that change something, here and in the other headers of
// this folder, return -kNotPermitted.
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

// Everything about one interface. The fields whose names begin with "emulated" belong to a traffic
// emulation that doesn't exist here. They are always 0, and so are the rates at the end.
struct InterfaceRecord {
  char name[16];
  char lower_name[16];  // the interface that a point-to-point link runs over: always empty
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
  int32_t send_rate0;
  int32_t receive_rate0;
  int32_t send_rate1;
  int32_t receive_rate1;
  uint8_t reserved8[100];
};
static_assert(sizeof(InterfaceRecord) == 480);

// Returns whether the interface is up and its cable has another end that is up too.
inline bool HasLink(const InterfaceRecord& record) {
  constexpr uint32_t kBoth = kUpFlag | kRunningFlag;
  return (record.flags & kBoth) == kBoth;
}

// Fills in the records of the interfaces, in the order of their indexes, and returns how many it
// has filled in. If `records` is empty, it returns how many interfaces there are.
int32_t ListInterfaces(std::span<InterfaceRecord> records);

// Fills in the record of one interface. Returns -kNotConfigured if there is none of that name.
int32_t GetInterface(const char* name, InterfaceRecord* record);
// Returns the index of an interface, which is more than 0. Returns -kNotConfigured if there is none
// of that name, and -kNoBuffers if the process can't open the socket with which it asks the host.
int32_t GetInterfaceIndex(const char* name);
// Returns the name of an interface, or an empty string if there is none of that index.
std::string GetInterfaceName(int32_t index);

// Brings an interface up or down. Bringing it down also removes its routes. If the call succeeds,
// the receivers of interface_events.h get kInterfaceUp or kInterfaceDown before it returns, even if
// nothing has changed. If it fails, they get no event.
int32_t SetInterfaceUp(const char* name, bool up);
// Sets the size of the largest packet that the interface sends.
int32_t SetInterfaceMtu(const char* name, int32_t mtu);

// Returns the netmask of the class that the address belongs to: 8, 16 or 24 bits.
uint32_t NetmaskOfClass(uint32_t address);

// Gives the interface one more address. `peer` and `broadcast` are ignored if they are 0. If the
// netmask is 0, that of the address's class is used. Adding 0.0.0.0 means "no address yet", so it
// succeeds and changes nothing. Returns -kExists if the interface has the address already.
int32_t AddInterfaceAddress(const char* name, const InterfaceAddress& address);
// Removes the address that was added last. Returns -kAddressNotAvailable if there is none.
int32_t DeleteInterfaceAddress(const char* name);

}  // namespace platform
