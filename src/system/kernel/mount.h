// Mounts. Results: error.h. Failures of the arguments are printed with the tag "[mount]".
#pragma once

#include <sys/uio.h>

#include <cstdint>

struct KroKernelMountOptions {
  uint32_t waitForDeviceMs;  // how long to wait for the device to appear; 0: not at all
  uint32_t reserved;
};

// `options` may be null.
int32_t kroKernelMount(const char* fstype, const char* fspath, const char* from, int32_t flags,
                       const KroKernelMountOptions* options);
int32_t kroKernelUmount(const char* path, int32_t flags);
