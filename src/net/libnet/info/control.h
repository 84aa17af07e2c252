// The commands of platform/net/network_control.h, and the memory figures. Results:
// net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/guard.h"
#include "platform/net/network_control.h"

// The interface is named by its name index, with `kernel_index` 0; or by the kernel's index, with
// `interface` -1.
int32_t kroNetControl(int32_t interface, int32_t kernel_index, uint32_t command, void* data,
                      uint32_t size);

// Bytes that are free, and the least that have been.
struct KroNetStatisticsInfo {
  int32_t kernelFreeSize;
  int32_t kernelFreeMin;
  int32_t reserved[2];
  int32_t libnetFreeSize;  // of the main pool
  int32_t libnetFreeMin;
};

int32_t kroNetGetStatisticsInfo(KroNetStatisticsInfo* info, int32_t flags);

namespace net {

// A command with its record. `kernel_index` is -1 for one that concerns no interface.
template <typename Record>
int32_t libnet_syscall_control(int32_t kernel_index, platform::NetworkCommand command,
                               Record* record) {
  return FromPlatform(platform::NetworkControl(
      kernel_index, command, {reinterpret_cast<uint8_t*>(record), sizeof *record}));
}

}  // namespace net
