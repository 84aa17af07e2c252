// The push heap, from which the whole push client takes its memory. It is the first part of the
// client to be created, and the last to be destroyed. Any thread may allocate. While there is no
// heap, every allocation fails.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory_resource>

#include "yn/ynext/memory/allocator.h"

int32_t kroYnPushMemoryInit(uint32_t size);
void kroYnPushMemoryTerm();

// Returns the allocator record of the heap, never null.
KroYnAllocator* kroYnPushMemoryGetAllocator();
// Returns the same with KRO_YN_PUSH_ERROR_OUT_OF_MEMORY as the error for a full heap, never null.
KroYnAllocatorEx* kroYnPushMemoryGetAllocatorEx();
// Returns the heap for use in standard containers. It throws std::bad_alloc when it is full.
std::pmr::memory_resource* kroYnPushMemoryGetResource();
// Stores three numbers: the heap's size, a 0, and the bytes in use. Tests use it to find leaks.
int32_t kroYnPushMemoryGetStat(uint32_t stat[3]);

void* _kroYnPushMallocImpl(size_t size);
void* _kroYnPushReallocImpl(void* block, size_t size);
void _kroYnPushFreeImpl(void* block);
char* _kroYnPushStrdupImpl(const char* text);
char* _kroYnPushStrndupImpl(const char* text, size_t max);
