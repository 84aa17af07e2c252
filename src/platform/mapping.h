// Mapped memory, where the coprocessor's flags are not Linux's. Protections are the same on both.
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
// Without kSyncLater the call waits.
enum SyncFlag : int32_t { kSyncLater = 0x1, kSyncInvalidate = 0x2 };

// Both give -kInvalid for other flags.
int32_t Map(void* wanted, size_t length, int32_t protection, int32_t flags, int32_t descriptor,
            int64_t offset, void** address);
int32_t SyncMapping(void* address, size_t length, int32_t flags);

}  // namespace platform
