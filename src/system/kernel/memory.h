// Maps files into memory and keeps memory from being swapped out. Flags are the coprocessor's
// (platform/mapping.h), and the functions return the results that error.h describes. Nothing in
// this process calls these functions.
#pragma once

#include <cstddef>
#include <cstdint>

// Maps `length` bytes of a file, or empty memory, and stores their address in `*address`. `wanted`
// is the address that the caller would like, or null.
int32_t kroKernelMmap(void* wanted, size_t length, int32_t protection, int32_t flags,
                      int32_t descriptor, int64_t offset, void** address);
int32_t kroKernelMunmap(void* address, size_t length);
int32_t kroKernelMprotect(void* address, size_t length, int32_t protection);
int32_t kroKernelMsync(void* address, size_t length, int32_t flags);
int32_t kroKernelMlock(const void* address, size_t length);
int32_t kroKernelMunlock(const void* address, size_t length);
// Locks all memory of the process. `flags` is 1 for the memory that is mapped now, 2 for what will
// be mapped later, and 3 for both.
int32_t kroKernelMlockall(int32_t flags);
int32_t kroKernelMunlockall();
