#include "yn_manager/data/memory.h"

#include <atomic>

#include "base/no_destructor.h"
#include "platform/log.h"
#include "yn/ynext/memory/heap.h"
#include "yn_manager/data/yn_manager_error.h"

namespace {

constexpr char kTag[] = "YnMgr\t";

KroYnMemoryHeap heap;
std::atomic<bool> created;

bool IsCreated(const char* function) {
  if (created) return true;
  platform::Log("[%s\t] %s() Not initialized.\n", kTag, function);
  return false;
}

int32_t Create(const char* function, auto make_heap) {
  if (created) {
    platform::Log("[%s\t] %s() Already created.\n", kTag, function);
    return KRO_YN_MANAGER_ERROR_ALREADY_INITIALIZED;
  }
  const int32_t result = make_heap();
  if (result == KRO_YN_ARCH_ERROR_NO_BLOCK) {
    platform::Log("[%s\t] %s() kroYnAllocateKernelMemory() failed. ret = 0x%x\n", kTag, function,
                  result);
  } else if (result < 0) {
    platform::Log("[%s\t] %s() kroYnHeapInit failed. ret = 0x%08x\n", kTag, function, result);
  }
  created = result >= 0;
  return result;
}

KroYnAllocator allocator = {
    .malloc = [](size_t size, void*) { return _kroYnManagerDefaultMallocImpl(size); },
    .realloc = [](void* block, size_t size,
                  void*) { return _kroYnManagerDefaultReallocImpl(block, size); },
    .free = [](void* block, void*) { _kroYnManagerDefaultFreeImpl(block); },
    .argument = nullptr,
};

}  // namespace

int32_t _kroYnManagerCreateMemoryFromKernel(int32_t slot, uint32_t size, const char* name) {
  if (slot != 0 || name == nullptr) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  return Create(__func__, [&] { return kroYnMemoryHeapInit(&heap, size, name); });
}

int32_t _kroYnManagerCreateMemoryFromPool(int32_t slot, uint32_t size, void* memory,
                                          const char* name) {
  if (slot != 0 || memory == nullptr || name == nullptr) {
    return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  }
  return Create(__func__, [&] { return kroYnHeapInit(&heap.heap, memory, size, name); });
}

int32_t _kroYnManagerDestroyMemory(int32_t slot) {
  if (slot != 0) return KRO_YN_MANAGER_ERROR_INVALID_ARGUMENT;
  if (!IsCreated(__func__)) return KRO_YN_MANAGER_ERROR_NOT_INITIALIZED;
  created = false;
  kroYnMemoryHeapDestroy(&heap);
  return 0;
}

void* _kroYnManagerMallocImpl(int32_t slot, size_t size) {
  if (slot != 0) return nullptr;
  if (!created) {
    platform::Log("[%s\t] %s() Not initialized(memType = %d).\n", kTag, __func__, slot);
    return nullptr;
  }
  void* const block = _kroYnHeapMallocImpl(&heap.heap, size);
  if (block == nullptr) platform::Log("[%s\t] %s() malloc failed\n", kTag, __func__);
  return block;
}

void* _kroYnManagerReallocImpl(int32_t slot, void* block, size_t size) {
  if (slot != 0 || !IsCreated(__func__)) return nullptr;
  void* const moved = _kroYnHeapReallocImpl(&heap.heap, block, size);
  if (moved == nullptr) platform::Log("[%s\t] %s() realloc failed\n", kTag, __func__);
  return moved;
}

void _kroYnManagerFreeImpl(int32_t slot, void* block) {
  if (slot != 0) return platform::Log("[%s\t] %s() Invalid memtype.\n", kTag, __func__);
  if (IsCreated(__func__)) _kroYnHeapFreeImpl(&heap.heap, block);
}

void* _kroYnManagerDefaultMallocImpl(size_t size) { return _kroYnManagerMallocImpl(0, size); }

void* _kroYnManagerDefaultReallocImpl(void* block, size_t size) {
  return _kroYnManagerReallocImpl(0, block, size);
}

void _kroYnManagerDefaultFreeImpl(void* block) { _kroYnManagerFreeImpl(0, block); }

KroYnAllocator* _kroYnManagerGetYnMemAllocator(int32_t slot) {
  return slot == 0 && IsCreated(__func__) ? &allocator : nullptr;
}

namespace KroYnManager {

const KroYnAllocator& Allocator() { return allocator; }

std::pmr::memory_resource* Memory() {
  static base::NoDestructor<kro::yn::AllocatorResource> resource(&allocator);
  return &*resource;
}

MemoryUse GetMemoryUse() {
  const platform::SharedSpace::Use use = heap.heap.space.use();
  return {static_cast<uint32_t>(use.used), static_cast<uint32_t>(use.peak)};
}

}  // namespace KroYnManager
