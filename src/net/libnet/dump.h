// Packet dumps: what an interface sends and receives, as a stream in the pcap format. Results:
// net_error.h.
#pragma once

#include <cstdint>

enum KroNetDumpInterface : int32_t {
  KRO_NET_DUMP_ETH0 = 1,  // also for 0
  KRO_NET_DUMP_WLAN0 = 2,
  KRO_NET_DUMP_WLAN1 = 4,
};
enum KroNetDumpFlag : int32_t {
  KRO_NET_DUMP_DONTWAIT = 0x20,  // into a read
  KRO_NET_DUMP_OVERFLOW = 0x40,  // out of it: packets were lost
};

// `buffer_size`, at least 2048, is kept between reads. `flags` names one interface; one that isn't
// there gives a dump without packets.
int32_t kroNetDumpCreate(const char* name, int32_t buffer_size, int32_t flags);
int32_t kroNetDumpDestroy(int32_t dump);

// Returns the bytes written: first the 24 of the file header, then whole packets. `flags` may be
// null.
int32_t kroNetDumpRead(int32_t dump, void* buffer, int32_t size, int32_t* flags);

// Ends one read with net::kAborted: the current one, or else the next.
int32_t kroNetDumpAbort(int32_t dump, int32_t flags);
