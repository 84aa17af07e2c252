// The account manager's one heap, which lies in memory slot 0; any other slot is refused. Making
// and destroying it belong to the manager's start and end. All else is safe from any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>

#include "yn/ynext/memory/allocator.h"

int32_t _kroYnManagerCreateMemoryFromKernel(int32_t slot, uint32_t size, const char* name);
// Over the caller's `memory`, which outlives the heap.
int32_t _kroYnManagerCreateMemoryFromPool(int32_t slot, uint32_t size, void* memory,
                                          const char* name);
int32_t _kroYnManagerDestroyMemory(int32_t slot);

// Null, after a message, when the heap is full or there is none.
void* _kroYnManagerMallocImpl(int32_t slot, size_t size);
void* _kroYnManagerReallocImpl(int32_t slot, void* block, size_t size);
void _kroYnManagerFreeImpl(int32_t slot, void* block);
void* _kroYnManagerDefaultMallocImpl(size_t size);
void* _kroYnManagerDefaultReallocImpl(void* block, size_t size);
void _kroYnManagerDefaultFreeImpl(void* block);

// The heap for the platform library's objects and clients. Null when there is none.
KroYnAllocator* _kroYnManagerGetYnMemAllocator(int32_t slot);

namespace KroYnManager {

// For `new (Allocator()) Object`, which gives null also when there is no heap.
const KroYnAllocator& Allocator();

// The heap for containers and std::allocate_shared. Throws std::bad_alloc where the calls above
// give null.
std::pmr::memory_resource* Memory();

// In bytes; zeros when there is no heap.
struct MemoryUse {
  uint32_t now;
  uint32_t peak;
};
MemoryUse GetMemoryUse();

}  // namespace KroYnManager
