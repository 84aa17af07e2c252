#include "yn/ynext/memory/heap.h"

#include <cstdlib>

#include "base/mutex.h"
#include "base/no_destructor.h"

namespace {

constexpr uint32_t kGlobalHeapSize = 512 * 1024;

constexpr KroYnAllocator AllocatorOf(KroYnHeap* heap) {
  return {
      [](size_t size, void* self) {
        return _kroYnHeapMallocImpl(static_cast<KroYnHeap*>(self), size);
      },
      [](void* block, size_t size, void* self) {
        return _kroYnHeapReallocImpl(static_cast<KroYnHeap*>(self), block, size);
      },
      [](void* block, void* self) { _kroYnHeapFreeImpl(static_cast<KroYnHeap*>(self), block); },
      heap,
  };
}

constinit KroYnMemoryHeap global;
constinit KroYnAllocatorEx global_allocator{AllocatorOf(&global.heap), KRO_YN_ERROR_OUT_OF_MEMORY};

base::Mutex starts_mutex;
int32_t starts GUARDED_BY(starts_mutex) = 0;

}  // namespace

int32_t kroYnHeapInit(KroYnHeap* heap, void* block, uint32_t size, const char*) {
  return heap->space.Create(block, size) ? 0 : KRO_YN_ARCH_ERROR_HEAP;
}

void kroYnHeapDestroy(KroYnHeap* heap) { heap->space.Destroy(); }

void kroYnHeapGetAllocator(KroYnHeap* heap, KroYnAllocator* allocator) {
  *allocator = AllocatorOf(heap);
}

int32_t kroYnHeapGetStat(KroYnHeap* heap, uint32_t stat[3]) {
  const platform::SharedSpace::Use use = heap->space.use();
  if (use.size == 0) return KRO_YN_ARCH_ERROR_HEAP;
  stat[0] = use.size;
  stat[1] = 0;
  stat[2] = use.used;
  return 0;
}

void* _kroYnHeapMallocImpl(KroYnHeap* heap, size_t size) { return heap->space.Allocate(1, size); }

void* _kroYnHeapReallocImpl(KroYnHeap* heap, void* block, size_t size) {
  return heap->space.Reallocate(block, size);
}

void _kroYnHeapFreeImpl(KroYnHeap* heap, void* block) { heap->space.Free(block); }

char* _kroYnHeapStrdupImpl(KroYnHeap* heap, const char* text) {
  const KroYnAllocator allocator = AllocatorOf(heap);
  return _kroYnAllocatorStrdupImpl(&allocator, text);
}

char* _kroYnHeapStrndupImpl(KroYnHeap* heap, const char* text, size_t max) {
  const KroYnAllocator allocator = AllocatorOf(heap);
  return _kroYnAllocatorStrndupImpl(&allocator, text, max);
}

int32_t kroYnAllocateKernelMemoryWithAlignment(uint32_t size, uint32_t, void** address,
                                               KroYnKernelMemory* memory) {
  if (memory == nullptr) return KRO_YN_ARCH_ERROR_NULL_RECORD;
  *memory = {size, malloc(size)};
  if (memory->address == nullptr) return KRO_YN_ARCH_ERROR_NO_BLOCK;
  if (address != nullptr) *address = memory->address;
  return 0;
}

int32_t kroYnFreeKernelMemory(KroYnKernelMemory* memory) {
  if (memory == nullptr) return KRO_YN_ARCH_ERROR_NULL_RECORD;
  free(memory->address);
  *memory = {};
  return 0;
}

int32_t kroYnMemoryHeapInit(KroYnMemoryHeap* heap, uint32_t size, const char* name) {
  if (heap == nullptr) return KRO_YN_ARCH_ERROR_NULL_RECORD;
  if (size > UINT32_MAX / 2) return KRO_YN_ARCH_ERROR_NO_BLOCK;
  KroYnKernelMemory& memory = heap->memory;
  int32_t result = kroYnAllocateKernelMemoryNoAlignment(2 * size, 0, nullptr, &memory);
  if (result == 0) result = kroYnHeapInit(&heap->heap, memory.address, memory.size, name);
  if (result < 0) kroYnFreeKernelMemory(&memory);
  return result;
}

void kroYnMemoryHeapDestroy(KroYnMemoryHeap* heap) {
  kroYnHeapDestroy(&heap->heap);
  kroYnFreeKernelMemory(&heap->memory);
}

void kroYnMemoryHeapGetAllocator(KroYnMemoryHeap* heap, KroYnAllocator* allocator) {
  *allocator = AllocatorOf(&heap->heap);
}

void kroYnMemoryHeapGetAllocatorEx(KroYnMemoryHeap* heap, int32_t no_memory_error,
                                   KroYnAllocatorEx* allocator) {
  *allocator = {AllocatorOf(&heap->heap), no_memory_error};
}

int32_t kroYnArchInit() {
  base::Lock hold(starts_mutex);
  const int32_t result = starts == 0 ? kroYnGlobalHeapInit(kGlobalHeapSize) : 0;
  if (result == 0) ++starts;
  return result;
}

void kroYnArchTerm() {
  base::Lock hold(starts_mutex);
  if (starts > 0 && --starts == 0) kroYnGlobalHeapTerm();
}

int32_t kroYnGlobalHeapInit(uint32_t size) {
  return kroYnMemoryHeapInit(&global, size, "KroYnGlobalHeap");
}
void kroYnGlobalHeapTerm() { kroYnMemoryHeapDestroy(&global); }
KroYnAllocator* kroYnGlobalHeapGetAllocator() { return &global_allocator; }
KroYnAllocatorEx* kroYnGlobalHeapGetAllocatorEx() { return &global_allocator; }

std::pmr::memory_resource* kroYnGlobalHeapGetResource() {
  static base::NoDestructor<kro::yn::AllocatorResource> resource(&global_allocator);
  return &*resource;
}

void* _kroYnMallocImpl(size_t size) { return global_allocator.Allocate(size); }
void* _kroYnReallocImpl(void* block, size_t size) {
  return global_allocator.Reallocate(block, size);
}
void _kroYnFreeImpl(void* block) { global_allocator.Free(block); }
char* _kroYnStrdupImpl(const char* text) { return _kroYnHeapStrdupImpl(&global.heap, text); }
char* _kroYnStrndupImpl(const char* text, size_t max) {
  return _kroYnHeapStrndupImpl(&global.heap, text, max);
}
