#include "common_lib/xml/core/memory.h"

#include <cstdlib>
#include <limits>

#include "base/mutex.h"
#include "base/shared_mutex.h"

namespace kro::zHro {

namespace {

// Where memory comes from; without an allocator, the standard heap. Stands in front of every block
// too, which goes back there.
struct Source {
  MemAllocator* allocator;
  void* user_data;
};
static_assert(sizeof(Source) == 16, "blocks must stay aligned for every type");

// What a block takes beyond its own size: the source, and as many spare bytes at the end.
constexpr size_t kOverhead = 2 * sizeof(Source);
constexpr size_t kLargestBlock = std::numeric_limits<int32_t>::max() - kOverhead - 3;

// Held, shared, while an allocator is asked for memory: one that was replaced is asked no more.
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
  // An allocator that has nothing to give is found out here, not in the middle of a document.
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
