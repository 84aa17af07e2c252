// The list of heaps, and the function that prints it.
#include <algorithm>
#include <cinttypes>
#include <vector>

#include "base/mutex.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "platform/log.h"

namespace qam::memory {
namespace {

// A thread that needs this lock and that of a heap takes this one first.
constinit base::Mutex list_mutex;
// Null before initializeAllocatorList. This is a pointer because a static object could be destroyed
// before the static heaps, whose destructors still use the list.
constinit std::vector<HeapAllocator*>* heap_list GUARDED_BY(list_mutex) = nullptr;

}  // namespace

void HeapAllocator::EnterList() {
  base::Lock lock(list_mutex);
  if (heap_list != nullptr) heap_list->push_back(this);
}

void HeapAllocator::LeaveList() {
  base::Lock lock(list_mutex);
  if (heap_list != nullptr) std::erase(*heap_list, this);
}

void HeapAllocator::initializeAllocatorList(HeapAllocator* first) {
  base::Lock lock(list_mutex);
  delete heap_list;
  heap_list = new std::vector<HeapAllocator*>{first};
}

void HeapAllocator::finalizeAllocatorList(HeapAllocator*) {
  base::Lock lock(list_mutex);
  delete heap_list;
  heap_list = nullptr;
}

bool HeapAllocator::is_register_allocator(HeapAllocator* heap) {
  base::Lock lock(list_mutex);
  return heap_list != nullptr && std::ranges::count(*heap_list, heap) != 0;
}

void HeapAllocator::DoCommand(const char*, void*) {
  base::Lock lock(list_mutex);
  platform::Log("Dump All HeapAllocator(s)\n");
  platform::Log(" # Addr           Size     Free(%%)         Peak(%%)     Name\n");
  if (heap_list == nullptr) {
    platform::Log("   - no heap allocator created.\n");
    return;
  }
  int index = 0;
  for (HeapAllocator* heap : *heap_list) {
    const uint32_t free = heap->GetFreeSize();
    const uint32_t peak = heap->peak_bytes();
    const float percent = 100.0f / static_cast<float>(heap->size_);
    platform::Log("%2d 0x%08" PRIxPTR " %8d %8d(%4.1f%%) %8d(%4.1f%%) %s\n", index++,
                  reinterpret_cast<uintptr_t>(heap->block_), heap->size_, free, free * percent,
                  peak, peak * percent, heap->name_);
  }
}

}  // namespace qam::memory
