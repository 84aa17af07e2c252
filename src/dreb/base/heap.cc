#include "dreb/base/heap.h"

#include <atomic>

#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "dreb/base/dreb_error.h"

namespace oru {
namespace {

using qam::memory::HeapAllocator;

constinit std::atomic<HeapAllocator*> the_heap = nullptr;

// Returns false if the heap can't have a block of that size. The framework's sizes have 32 bits, so
// it would truncate a larger size.
bool MayFit(uint64_t size) { return the_heap != nullptr && size <= OruHeap::getSize(); }

}  // namespace

int32_t OruHeap::init(uint32_t size, const char* name) {
  if (the_heap != nullptr) return kAlreadyInitialized;
  std::unique_ptr<HeapAllocator> heap(new (std::nothrow)
                                          HeapAllocator(nullptr, size, name, nullptr));
  if (heap == nullptr || heap->GetFreeSize() == 0) return kNoHeap;
  the_heap = heap.release();
  return 0;
}

int32_t OruHeap::term() {
  delete the_heap.exchange(nullptr);
  return 0;
}

uint32_t OruHeap::getSize() {
  void* start;
  uint32_t size = 0;
  if (HeapAllocator* heap = the_heap) heap->GetRange(&start, &size);
  return size;
}

uint32_t OruHeap::getFreeSize() {
  HeapAllocator* heap = the_heap;
  return heap != nullptr ? heap->GetFreeSize() : 0;
}

void* OruHeap::malloc(size_t size) {
  return MayFit(size) ? the_heap.load()->kro_qam_malloc(size) : nullptr;
}

void* OruHeap::memalign(uint32_t alignment, size_t size) {
  return MayFit(size) ? the_heap.load()->kro_qam_memalign(alignment, size) : nullptr;
}

void* OruHeap::realloc(void* block, size_t size) {
  return MayFit(size) ? the_heap.load()->kro_qam_realloc(block, size) : nullptr;
}

void* OruHeap::calloc(uint32_t count, uint32_t size) {
  return MayFit(uint64_t{count} * size) ? the_heap.load()->kro_qam_calloc(count, size) : nullptr;
}

void OruHeap::free(void* block) {
  if (block != nullptr) the_heap.load()->kro_qam_free(block);
}

}  // namespace oru
