// Packet dumps: what an interface sends and receives, as a stream in the pcap format. Results:
// net_error.h. Nothing in this process makes dumps.
#pragma once

#include <cstdint>

enum KroNetDumpInterface : int32_t {
  KRO_NET_DUMP_ETH0 = 1,  // 0 means this one too
  KRO_NET_DUMP_WLAN0 = 2,
  KRO_NET_DUMP_WLAN1 = 4,
};
enum KroNetDumpFlag : int32_t {
  KRO_NET_DUMP_DONTWAIT = 0x20,  // the caller sets it: a read without packets returns 0 at once
  KRO_NET_DUMP_OVERFLOW = 0x40,  // the read sets it: packets were lost since the last read
};

// Starts to record the packets of one interface, and returns the id of the dump. `flags` is a
// KroNetDumpInterface; if that interface isn't there, the dump never has any packets. Up to
// `buffer_size` bytes of packets are kept until they are read; `buffer_size` must be at least 2048.
int32_t kroNetDumpCreate(const char* name, int32_t buffer_size, int32_t flags);
int32_t kroNetDumpDestroy(int32_t dump);

// Waits for packets, writes them into `buffer`, and returns the number of bytes. The first read
// gives the file header of 24 bytes, every later one whole packets. `flags` are KroNetDumpFlags, in
// and out; it may be null.
int32_t kroNetDumpRead(int32_t dump, void* buffer, int32_t size, int32_t* flags);

// Ends one kroNetDumpRead with net::kAborted: the one that waits now, or else the next one. `flags`
// is ignored.
int32_t kroNetDumpAbort(int32_t dump, int32_t flags);
