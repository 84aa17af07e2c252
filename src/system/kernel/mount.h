// Mounts the partitions of the device's disk. The functions return the results that error.h
// describes.
#pragma once

#include <sys/uio.h>

#include <cstdint>

struct KroKernelMountOptions {
  uint32_t waitForDeviceMs;  // how long to wait for the device to appear; 0: not at all
  uint32_t reserved;
};

// Makes the files of the device `from` visible in the folder `fspath`. `flags` is 0, or 1 for a
// read-only mount. `fstype` must not be null, but it isn't used. `options` may be null.
int32_t kroKernelMount(const char* fstype, const char* fspath, const char* from, int32_t flags,
                       const KroKernelMountOptions* options);
// Undoes a mount. Fails while a file in `path` is open. `flags` is 0.
int32_t kroKernelUmount(const char* path, int32_t flags);
