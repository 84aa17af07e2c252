// The kernel's tables by their numbered names. Results: net/libnet/net_error.h.
//
// There is one here, and it is only read: the IPv4 routes, {4, 17, 0, 2, 5, 0}. Each is a routing
// message, little-endian:
//
//    0  uint16  the message's length       12  uint32  7: the three addresses that follow
//    4  uint16  the interface's index      40  uint32  MTU
//    8  uint32  flags                      92  destination, gateway, netmask, each padded to 4
//    bytes
#pragma once

#include <cstddef>
#include <cstdint>

// `*size` is the room in `value`, and becomes the table's size. Without `value` only that is told.
int32_t kroNetSysctl(const int32_t* name, uint32_t name_length, void* value, size_t* size,
                     const void* new_value, size_t new_size);
