#include "common_lib/xml/core/memory.h"

#include <cstdlib>
#include <limits>

#include "base/mutex.h"
#include "base/shared_mutex.h"

namespace kro::zHro {

namespace {

// Where memory comes from: the allocator, or the standard heap if that is null. Each block begins
// with a copy of its Source, so that it can be given back there. The caller's memory comes after
// the copy and is aligned for every type.
struct alignas(16) Source {
  MemAllocator* allocator;
  void* user_data;
};

// How many bytes a block takes in addition to the size that was asked for: those for its Source,
// and as many unused ones at the end.
constexpr size_t kOverhead = 2 * sizeof(Source);
constexpr size_t kLargestBlock = std::numeric_limits<int32_t>::max() - kOverhead - 3;

// Threads that ask the allocator for memory share this lock. SetAllocator takes it alone. When
// SetAllocator returns, no thread is therefore still asking the old allocator for memory.
constinit base::SharedMutex source_lock;
constinit Source source GUARDED_BY(source_lock) = {};

constinit base::Mutex instances_lock;
constinit int32_t instances GUARDED_BY(instances_lock) = 0;

}  // namespace

int32_t SetAllocator(MemAllocator* allocator, void* userData) {
  base::Lock hold(source_lock);
  source = {allocator, userData};
  return 0;
}

int32_t IncrementInstanceCount() {
  // An allocator that has no memory at all is noticed here, and not in the middle of a document.
  constexpr size_t kProbe = 140;
  base::Lock hold(instances_lock);
  if (instances == 0) {
    void* probe = zHroMemAlloc(kProbe);
    if (!probe) return zHResultToResult_t(zhro::kNoMemory);
    zHroMemFree(probe);
  }
  ++instances;
  return 0;
}

void DecrementInstanceCount() {
  base::Lock hold(instances_lock);
  if (instances > 0) --instances;
}

}  // namespace kro::zHro

void* zHroMemAlloc(size_t size) {
  using namespace kro::zHro;
  if (size > kLargestBlock) return nullptr;
  const size_t total = (size == 0 ? 4 : (size + 3) / 4 * 4) + kOverhead;
  base::SharedLock hold(source_lock);
  void* memory =
      source.allocator ? source.allocator->Malloc(total, source.user_data) : malloc(total);
  return memory ? new (memory) Source(source) + 1 : nullptr;
}

void zHroMemFree(void* memory) {
  using namespace kro::zHro;
  if (!memory) return;
  Source* block = static_cast<Source*>(memory) - 1;
  const Source from = *block;
  if (from.allocator) {
    from.allocator->Free(block, from.user_data);
  } else {
    free(block);
  }
}
