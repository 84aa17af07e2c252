// Reads tables of the kernel by their numbered names. There is one table here, the IPv4 routes,
// with the name {4, 17, 0, 2, 5, 0}. Results: net/libnet/net_error.h. Nothing in this process reads
// such tables.
//
// The table is a sequence of messages, one for each route, little-endian:
//
//    0  uint16  the message's length       12  uint32  7: three addresses follow
//    4  uint32  the interface's index      40  uint32  MTU
//    8  uint32  flags                      92  destination, gateway, netmask
//
// Each address is padded to a multiple of 4 bytes.
#pragma once

#include <cstddef>
#include <cstdint>

// Writes the table into `value`. `*size` is the size of that buffer, and becomes the table's size.
// If `value` is null, the call only stores the size. Tables can't be changed, so `new_value` must
// be null.
int32_t kroNetSysctl(const int32_t* name, uint32_t name_length, void* value, size_t* size,
                     const void* new_value, size_t new_size);
