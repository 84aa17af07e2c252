// Settings and numbers that the coprocessor's kernel keeps for its network, such as the DNS
// servers. Here they are kept in the process. Each command reads or fills in one record of a fixed
// size.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

enum NetworkCommand : uint32_t {
  // Fills in 16 bytes: the least free memory so far and the free memory now (an int32 each), zeros.
  kGetMemory = 1,
  // Fills in 40 bytes: the first and the second DNS server in network order, a word whose bit 0 is
  // set if they have changed since the last reading, and zeros.
  kGetDnsServers = 2,
  // Takes 40 bytes, of which only the first 8 are used: the first and the second DNS server.
  kSetDnsServers = 0x20000002,
  // Fills in 4 bytes: an unpredictable number.
  kGetSeed = 20,
  // Calls PostPlugEvent (interface_events.h) for the interface. The record is ignored.
  kPlugEvent = 0x20000010,
  // Fills in 160 bytes: a bandwidth policy. The record selects it by its number (0 to 19) at offset
  // 8 and its process id at offset 144. A policy that was never set is zeros apart from these two.
  kGetPolicy = 0x10000012,
  // Takes 160 bytes: a bandwidth policy. It is stored but not enforced.
  kSetPolicy = 0x20000012,
  // Fills in 32 bytes: the bandwidth of all interfaces, as it was set.
  kGetDefaultBandwidth = 0x10000025,
  // Takes 32 bytes: a bandwidth for all interfaces. It is stored but not enforced.
  kSetDefaultBandwidth = 0x20000025,
  // Fills in 32 bytes: the bandwidth of the given interface, as it was set.
  kGetInterfaceBandwidth = 0x10000027,
  // Takes 32 bytes: a bandwidth for the given interface. It is stored but not enforced.
  kSetInterfaceBandwidth = 0x20000027,
  // Fills in 136 bytes: room for 32 process ids, the id of a marked one, and how many there are.
  // This process is the only one.
  kGetProcesses = 0x10000026,
};

// Carries out a NetworkCommand. `interface_index` is -1 for commands that aren't about an
// interface. Returns -kInvalid if `record` has the wrong size, and -kNotSupported for any other
// command.
int32_t NetworkControl(int32_t interface_index, uint32_t command, std::span<uint8_t> record);

}  // namespace platform
