// Heaps of a fixed size. There are three kinds: a KroYnHeap uses the caller's block of memory, a
// KroYnMemoryHeap gets its own block, and the global heap belongs to the library.
//
// Any thread may allocate and free at any time. A heap that hasn't been created yet, or has been
// destroyed, acts like a full one. Destroying a heap invalidates every block that is still
// allocated from it.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/shared_space.h"
#include "yn/ynext/memory/allocator.h"
#include "yn/ynext/yn_error.h"

// A heap in the caller's block of memory.
struct KroYnHeap {
  platform::SharedSpace space;
};

// Creates a heap in `block`. Returns KRO_YN_ARCH_ERROR_HEAP if the block is too small for one. The
// name isn't used.
int32_t kroYnHeapInit(KroYnHeap* heap, void* block, uint32_t size, const char* name);
void kroYnHeapDestroy(KroYnHeap* heap);
// Fills `allocator` with a record that allocates from the heap.
void kroYnHeapGetAllocator(KroYnHeap* heap, KroYnAllocator* allocator);
// Stores the heap's size, then 0 where the peak would be, and then the bytes in use.
int32_t kroYnHeapGetStat(KroYnHeap* heap, uint32_t stat[3]);

void* _kroYnHeapMallocImpl(KroYnHeap* heap, size_t size);
void* _kroYnHeapReallocImpl(KroYnHeap* heap, void* block, size_t size);
void _kroYnHeapFreeImpl(KroYnHeap* heap, void* block);
char* _kroYnHeapStrdupImpl(KroYnHeap* heap, const char* text);
char* _kroYnHeapStrndupImpl(KroYnHeap* heap, const char* text, size_t max);

// A block of memory for a whole heap.
struct KroYnKernelMemory {
  uint32_t size = 0;
  void* address = nullptr;
};

// Allocates a block with malloc; `alignment` is ignored. `address`, which may be null, gets the
// block's address. Returns KRO_YN_ARCH_ERROR_NO_BLOCK if there is no memory.
int32_t kroYnAllocateKernelMemoryWithAlignment(uint32_t size, uint32_t alignment, void** address,
                                               KroYnKernelMemory* memory);
inline constexpr auto kroYnAllocateKernelMemoryNoAlignment = kroYnAllocateKernelMemoryWithAlignment;
int32_t kroYnFreeKernelMemory(KroYnKernelMemory* memory);

// A heap that owns its block of memory.
struct KroYnMemoryHeap {
  KroYnKernelMemory memory;
  KroYnHeap heap;
};

// Creates a heap of twice the given `size`. The sizes in this system were chosen for 32-bit
// pointers, so every named heap is doubled.
int32_t kroYnMemoryHeapInit(KroYnMemoryHeap* heap, uint32_t size, const char* name);
void kroYnMemoryHeapDestroy(KroYnMemoryHeap* heap);
// Fills `allocator` with a record that allocates from the heap.
void kroYnMemoryHeapGetAllocator(KroYnMemoryHeap* heap, KroYnAllocator* allocator);
// Fills `allocator` with a record that allocates from the heap, and with the code for a lack of
// memory.
void kroYnMemoryHeapGetAllocatorEx(KroYnMemoryHeap* heap, int32_t no_memory_error,
                                   KroYnAllocatorEx* allocator);

// Starts the library: the first call creates the global heap, of 1 MiB.
int32_t kroYnArchInit();
// Undoes one kroYnArchInit. The last call destroys the global heap.
void kroYnArchTerm();

// Creates the global heap. Call kroYnArchInit instead, which does this if it is necessary.
int32_t kroYnGlobalHeapInit(uint32_t size);
void kroYnGlobalHeapTerm();
// Returns the record of the global heap. The record always exists, even while the heap doesn't.
KroYnAllocator* kroYnGlobalHeapGetAllocator();
// Returns the record of the global heap together with its result code, KRO_YN_ERROR_OUT_OF_MEMORY.
KroYnAllocatorEx* kroYnGlobalHeapGetAllocatorEx();
// Returns the global heap in the form that the standard containers use.
std::pmr::memory_resource* kroYnGlobalHeapGetResource();

void* _kroYnMallocImpl(size_t size);
void* _kroYnReallocImpl(void* block, size_t size);
void _kroYnFreeImpl(void* block);
char* _kroYnStrdupImpl(const char* text);
char* _kroYnStrndupImpl(const char* text, size_t max);
