// The account manager's one heap. Its memory slot is 0, and calls with any other slot fail. The
// manager creates it at its start and destroys it at its end; all other calls are safe from any
// thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>

#include "yn/ynext/memory/allocator.h"

int32_t _kroYnManagerCreateMemoryFromKernel(int32_t slot, uint32_t size, const char* name);
// Creates the heap in the caller's `memory`, which has to outlive it.
int32_t _kroYnManagerCreateMemoryFromPool(int32_t slot, uint32_t size, void* memory,
                                          const char* name);
int32_t _kroYnManagerDestroyMemory(int32_t slot);

// Returns null, and logs the reason, if the heap is full or there is none.
void* _kroYnManagerMallocImpl(int32_t slot, size_t size);
void* _kroYnManagerReallocImpl(int32_t slot, void* block, size_t size);
void _kroYnManagerFreeImpl(int32_t slot, void* block);
void* _kroYnManagerDefaultMallocImpl(size_t size);
void* _kroYnManagerDefaultReallocImpl(void* block, size_t size);
void _kroYnManagerDefaultFreeImpl(void* block);

// Returns the heap in the form that the platform library's objects and clients need, or null if
// there is none.
KroYnAllocator* _kroYnManagerGetYnMemAllocator(int32_t slot);

namespace KroYnManager {

// Returns the heap for `new (Allocator()) Object`, which returns null if the heap is full or there
// is none.
const KroYnAllocator& Allocator();

// Returns the heap for containers and std::allocate_shared. They throw std::bad_alloc if it is full
// or there is none.
std::pmr::memory_resource* Memory();

struct MemoryUse {
  uint32_t now;
  uint32_t peak;
};
// Returns how many bytes of the heap are in use, and the highest number so far. Both are 0 without
// a heap. Tests use this to find leaks.
MemoryUse GetMemoryUse();

}  // namespace KroYnManager
