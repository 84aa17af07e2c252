#include "yn_push/channel/memory.h"

#include <algorithm>

#include "base/no_destructor.h"
#include "yn/ynext/memory/heap.h"
#include "yn_push/channel/push_error.h"

namespace {

struct PushHeap {
  PushHeap() { kroYnMemoryHeapGetAllocatorEx(&memory, KRO_YN_PUSH_ERROR_OUT_OF_MEMORY, &record); }

  KroYnMemoryHeap memory;
  KroYnAllocatorEx record;
  kro::yn::AllocatorResource resource{&record};
};

PushHeap& Heap() {
  static base::NoDestructor<PushHeap> heap;
  return *heap;
}

}  // namespace

int32_t kroYnPushMemoryInit(uint32_t size) {
  return std::min(kroYnMemoryHeapInit(&Heap().memory, size, "KroYnPushHeap"), 0);
}
void kroYnPushMemoryTerm() { kroYnMemoryHeapDestroy(&Heap().memory); }

KroYnAllocator* kroYnPushMemoryGetAllocator() { return &Heap().record; }
KroYnAllocatorEx* kroYnPushMemoryGetAllocatorEx() { return &Heap().record; }
std::pmr::memory_resource* kroYnPushMemoryGetResource() { return &Heap().resource; }
int32_t kroYnPushMemoryGetStat(uint32_t stat[3]) {
  return kroYnHeapGetStat(&Heap().memory.heap, stat);
}

void* _kroYnPushMallocImpl(size_t size) { return Heap().record.Allocate(size); }
void* _kroYnPushReallocImpl(void* block, size_t size) {
  return Heap().record.Reallocate(block, size);
}
void _kroYnPushFreeImpl(void* block) { Heap().record.Free(block); }
char* _kroYnPushStrdupImpl(const char* text) {
  return _kroYnAllocatorStrdupImpl(&Heap().record, text);
}
char* _kroYnPushStrndupImpl(const char* text, size_t max) {
  return _kroYnAllocatorStrndupImpl(&Heap().record, text, max);
}
