// Small things that the network keeps for the whole system, by the coprocessor's command numbers;
// each command reads or fills in one record of a fixed size.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

enum NetworkCommand : uint32_t {
  // 16 bytes out: least free memory so far, free memory (int32 each), zeros.
  kGetMemory = 1,
  // 40 bytes: first and second DNS server (network order), then in reading a word whose bit 0 says
  // that the servers have changed since the last reading, and zeros.
  kGetDnsServers = 2,
  kSetDnsServers = 0x20000002,
  // 4 bytes out: an unpredictable number.
  kGetSeed = 20,
  // 4 bytes, not looked at: PostPlugEvent (interface_events.h) for the interface.
  kPlugEvent = 0x20000010,

  // Bandwidth control: kept and given back, without effect on the traffic.
  // 160 bytes: a policy, found by its number (0 to 19) at offset 8 and its process id at 144. One
  // that was never set has only these two.
  kGetPolicy = 0x10000012,
  kSetPolicy = 0x20000012,
  // 32 bytes: for all interfaces; for the given one.
  kGetDefaultBandwidth = 0x10000025,
  kSetDefaultBandwidth = 0x20000025,
  kGetInterfaceBandwidth = 0x10000027,
  kSetInterfaceBandwidth = 0x20000027,
  // 136 bytes out: the ids of up to 32 processes, the marked one, their number. This process alone.
  kGetProcesses = 0x10000026,
};

// `interface_index` is -1 for commands that concern no interface. -kInvalid for a record of another
// size, -kNotSupported for another command.
int32_t NetworkControl(int32_t interface_index, uint32_t command, std::span<uint8_t> record);

}  // namespace platform
