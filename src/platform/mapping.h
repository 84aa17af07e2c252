// Mapped memory, with the coprocessor's flags, which aren't Linux's. The protections (PROT_READ and
// so on) have the same numbers in both. Nothing in this process maps memory.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

enum MapFlag : int32_t {
  kMapShared = 0x1,
  kMapPrivate = 0x2,
  kMapFixed = 0x10,
  kMapAnonymous = 0x1000
};
enum SyncFlag : int32_t {
  kSyncLater = 0x1,  // begins to write and returns; without this flag the call waits for the disk
  kSyncInvalidate = 0x2
};

// Maps a file or, with kMapAnonymous, new memory, and stores its address in `*address`. `wanted` is
// the address that the caller would like, or null. Returns -kInvalid for unknown flags.
int32_t Map(void* wanted, size_t length, int32_t protection, int32_t flags, int32_t descriptor,
            int64_t offset, void** address);
// Writes changes of a mapped file to the disk. Returns -kInvalid for unknown flags.
int32_t SyncMapping(void* address, size_t length, int32_t flags);

}  // namespace platform
