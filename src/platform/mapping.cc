#include "platform/mapping.h"

#include <sys/mman.h>

#include "platform/errors.h"

namespace platform {

int32_t Map(void* wanted, size_t length, int32_t protection, int32_t flags, int32_t descriptor,
            int64_t offset, void** address) {
  constexpr int32_t kSame = kMapShared | kMapPrivate | kMapFixed;
  static_assert(kSame == (MAP_SHARED | MAP_PRIVATE | MAP_FIXED));
  if ((flags & ~(kSame | kMapAnonymous)) != 0) return -kInvalid;
  const int linux_flags = (flags & kSame) | ((flags & kMapAnonymous) != 0 ? MAP_ANONYMOUS : 0);
  void* const mapped = mmap(wanted, length, protection, linux_flags, descriptor, offset);
  if (mapped == MAP_FAILED) return ResultOf(-1);
  *address = mapped;
  return 0;
}

int32_t SyncMapping(void* address, size_t length, int32_t flags) {
  static_assert(kSyncLater == MS_ASYNC && kSyncInvalidate == MS_INVALIDATE);
  if ((flags & ~(kSyncLater | kSyncInvalidate)) != 0) return -kInvalid;
  return ResultOf(msync(address, length, (flags & kSyncLater) != 0 ? flags : flags | MS_SYNC));
}

}  // namespace platform
