/*
 * Sends commands to the kernel's network about one interface, and combines the kernel's memory
 * figures with those of the main pool.
 */
#include "net/libnet/info/control.h"

#include "net/libnet/interface_name.h"
#include "net/libnet/pool.h"

int32_t kroNetControl(int32_t interface, int32_t kernel_index, uint32_t command, void* data,
                      uint32_t size) {
  return net::Guarded([&] {
    // Exactly one of the two ways to name the interface is accepted: KRO_NET_IF_ALL with index 3
    // goes to the kernel's interface 3, but a name index together with 3 is net::kInvalid.
    if (interface == KRO_NET_IF_ALL ? kernel_index < 0 : kernel_index != 0) return net::kInvalid;
    const int32_t index =
        interface == KRO_NET_IF_ALL ? kernel_index : kroNetGetNameToIndex(interface);
    if (index < 0) return index;
    if (data == nullptr && size != 0) return net::kBadAddress;
    return platform::NetworkControl(index, command, {static_cast<uint8_t*>(data), size});
  });
}

int32_t kroNetGetStatisticsInfo(KroNetStatisticsInfo* info, int32_t flags) {
  return net::Locked([&] {
    if (info == nullptr || flags != 0) return net::kInvalid;
    // The kernel puts the lowest value first, the reverse of KroNetStatisticsInfo, so the two
    // change places when `info` is filled in.
    struct {
      int32_t least_free;
      int32_t free;
      int32_t reserved[2];
    } kernel = {};
    const int32_t result = net::libnet_syscall_control(-1, platform::kGetMemory, &kernel);
    if (result < 0) return result;
    const net::Pool::Usage pool = net::libnet_pool_get_main().usage();
    *info = {kernel.free, kernel.least_free, {}, pool.free_bytes, pool.least_free_bytes};
    return 0;
  });
}
