// The push heap, from which all of the push client takes its memory. It is made first and ended
// last; allocations are safe from any thread, and fail while it is not there.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>

#include "yn/ynext/memory/allocator.h"

int32_t kroYnPushMemoryInit(uint32_t size);
void kroYnPushMemoryTerm();

// The records themselves are always there. The second has KRO_YN_PUSH_ERROR_OUT_OF_MEMORY.
KroYnAllocator* kroYnPushMemoryGetAllocator();
KroYnAllocatorEx* kroYnPushMemoryGetAllocatorEx();
// Throws std::bad_alloc.
std::pmr::memory_resource* kroYnPushMemoryGetResource();
// As kroYnHeapGetStat.
int32_t kroYnPushMemoryGetStat(uint32_t stat[3]);

void* _kroYnPushMallocImpl(size_t size);
void* _kroYnPushReallocImpl(void* block, size_t size);
void _kroYnPushFreeImpl(void* block);
char* _kroYnPushStrdupImpl(const char* text);
char* _kroYnPushStrndupImpl(const char* text, size_t max);
