/*
 * Passes memory mapping calls on to Linux or to platform/ and converts their results to this
 * layer's codes. Mapping and syncing go through platform/; the others hand their arguments to
 * Linux unchanged.
 */
#include "system/kernel/memory.h"

#include <sys/mman.h>

#include "platform/mapping.h"
#include "system/kernel/error.h"

using kernel::HostResult;

int32_t kroKernelMmap(void* wanted, size_t length, int32_t protection, int32_t flags,
                      int32_t descriptor, int64_t offset, void** address) {
  // Checked first, so that no mapping is made whose address could not be returned.
  if (address == nullptr) return kroKernelError(platform::kBadAddress);
  return kernel::ResultOf(
      platform::Map(wanted, length, protection, flags, descriptor, offset, address));
}

// Linux requires `address` to be a multiple of the page size, here and in kroKernelMprotect.
int32_t kroKernelMunmap(void* address, size_t length) {
  return HostResult(munmap(address, length));
}

int32_t kroKernelMprotect(void* address, size_t length, int32_t protection) {
  return HostResult(mprotect(address, length, protection));
}

int32_t kroKernelMsync(void* address, size_t length, int32_t flags) {
  return kernel::ResultOf(platform::SyncMapping(address, length, flags));
}

int32_t kroKernelMlock(const void* address, size_t length) {
  return HostResult(mlock(address, length));
}

int32_t kroKernelMunlock(const void* address, size_t length) {
  return HostResult(munlock(address, length));
}

int32_t kroKernelMlockall(int32_t flags) { return HostResult(mlockall(flags)); }
int32_t kroKernelMunlockall() { return HostResult(munlockall()); }
