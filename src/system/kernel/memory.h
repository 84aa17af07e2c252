// Mapped and locked memory. Flags are the coprocessor's (platform/mapping.h). Results: error.h.
#pragma once

#include <cstddef>
#include <cstdint>

int32_t kroKernelMmap(void* wanted, size_t length, int32_t protection, int32_t flags,
                      int32_t descriptor, int64_t offset, void** address);
int32_t kroKernelMunmap(void* address, size_t length);
int32_t kroKernelMprotect(void* address, size_t length, int32_t protection);
int32_t kroKernelMsync(void* address, size_t length, int32_t flags);
int32_t kroKernelMlock(const void* address, size_t length);
int32_t kroKernelMunlock(const void* address, size_t length);
// 1 for what is mapped now, 2 for what will be.
int32_t kroKernelMlockall(int32_t flags);
int32_t kroKernelMunlockall();
