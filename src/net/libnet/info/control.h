// Commands to the kernel's network, and how much memory is free. Results: net/libnet/net_error.h.
#pragma once

#include <cstdint>

#include "net/libnet/guard.h"
#include "platform/net/network_control.h"

// Sends the kernel a command (platform/net/network_control.h) about one interface, with the
// command's record. Either `interface` is the interface's name index and `kernel_index` is 0, or
// `interface` is -1 and `kernel_index` is the kernel's index.
int32_t kroNetControl(int32_t interface, int32_t kernel_index, uint32_t command, void* data,
                      uint32_t size);

// How many bytes of memory are free now ("Size"), and how few have ever been free ("Min").
struct KroNetStatisticsInfo {
  int32_t kernelFreeSize;
  int32_t kernelFreeMin;
  int32_t reserved[2];
  int32_t libnetFreeSize;  // in the main pool (pool.h)
  int32_t libnetFreeMin;
};

int32_t kroNetGetStatisticsInfo(KroNetStatisticsInfo* info, int32_t flags);

namespace net {

// Sends the kernel a command with the command's record. `kernel_index` is the interface's, or -1
// for a command that isn't about an interface.
template <typename Record>
int32_t libnet_syscall_control(int32_t kernel_index, platform::NetworkCommand command,
                               Record* record) {
  return FromPlatform(platform::NetworkControl(
      kernel_index, command, {reinterpret_cast<uint8_t*>(record), sizeof *record}));
}

}  // namespace net
