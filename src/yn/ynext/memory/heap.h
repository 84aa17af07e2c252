// Heaps: over a caller's block (KroYnHeap), over a block of their own (KroYnMemoryHeap), and the
// library's global one. Allocations are safe from any thread; a heap that is not there has no room.
// Whatever is still allocated vanishes with its heap.
#pragma once

#include <cstddef>
#include <cstdint>

#include "platform/shared_space.h"
#include "yn/ynext/memory/allocator.h"
#include "yn/ynext/yn_error.h"

struct KroYnHeap {
  platform::SharedSpace space;
};

// KRO_YN_ARCH_ERROR_HEAP when the block is too small to manage. Names are accepted and not kept.
int32_t kroYnHeapInit(KroYnHeap* heap, void* block, uint32_t size, const char* name);
void kroYnHeapDestroy(KroYnHeap* heap);
void kroYnHeapGetAllocator(KroYnHeap* heap, KroYnAllocator* allocator);
// The heap's size, 0 (no peak is kept), and the bytes in use.
int32_t kroYnHeapGetStat(KroYnHeap* heap, uint32_t stat[3]);

void* _kroYnHeapMallocImpl(KroYnHeap* heap, size_t size);
void* _kroYnHeapReallocImpl(KroYnHeap* heap, void* block, size_t size);
void _kroYnHeapFreeImpl(KroYnHeap* heap, void* block);
char* _kroYnHeapStrdupImpl(KroYnHeap* heap, const char* text);
char* _kroYnHeapStrndupImpl(KroYnHeap* heap, const char* text, size_t max);

// One block from the process's allocator.
struct KroYnKernelMemory {
  uint32_t size = 0;
  void* address = nullptr;
};

// The alignment is always 16, whatever is asked for. `address` may be null.
// KRO_YN_ARCH_ERROR_NO_BLOCK without memory.
int32_t kroYnAllocateKernelMemoryWithAlignment(uint32_t size, uint32_t alignment, void** address,
                                               KroYnKernelMemory* memory);
inline constexpr auto kroYnAllocateKernelMemoryNoAlignment = kroYnAllocateKernelMemoryWithAlignment;
int32_t kroYnFreeKernelMemory(KroYnKernelMemory* memory);

struct KroYnMemoryHeap {
  KroYnKernelMemory memory;
  KroYnHeap heap;
};

// The block is twice `size`, as with every named heap: sizes were chosen for 32-bit pointers.
int32_t kroYnMemoryHeapInit(KroYnMemoryHeap* heap, uint32_t size, const char* name);
void kroYnMemoryHeapDestroy(KroYnMemoryHeap* heap);
void kroYnMemoryHeapGetAllocator(KroYnMemoryHeap* heap, KroYnAllocator* allocator);
void kroYnMemoryHeapGetAllocatorEx(KroYnMemoryHeap* heap, int32_t no_memory_error,
                                   KroYnAllocatorEx* allocator);

// Start and end of the library. They nest: the global heap, of 512 KiB, is there from the first
// start to the last end.
int32_t kroYnArchInit();
void kroYnArchTerm();

int32_t kroYnGlobalHeapInit(uint32_t size);
void kroYnGlobalHeapTerm();
// The records themselves are always there.
KroYnAllocator* kroYnGlobalHeapGetAllocator();
KroYnAllocatorEx* kroYnGlobalHeapGetAllocatorEx();
std::pmr::memory_resource* kroYnGlobalHeapGetResource();

void* _kroYnMallocImpl(size_t size);
void* _kroYnReallocImpl(void* block, size_t size);
void _kroYnFreeImpl(void* block);
char* _kroYnStrdupImpl(const char* text);
char* _kroYnStrndupImpl(const char* text, size_t max);
