/*
 * Hands out blocks from one fixed piece of memory, which the caller supplies or the constructor
 * allocates, and leaves the bookkeeping to space_. Requests for new blocks meet in Allocate, which
 * reports a failure through WarnFull; kro_qam_realloc does the same on its own. Containers come in
 * through Resource, which turns a null result into an exception.
 */
#include "common_lib/qam/misc/allocator/heap_allocator.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <new>

#include "base/text.h"
#include "platform/log.h"

namespace qam::memory {
namespace {

constexpr uint32_t kManagementBytes = 1120;

}  // namespace

HeapAllocator::HeapAllocator(void* block, uint32_t size, const char* name, const Option* option)
    : block_(block),
      size_(size & ~15u),
      external_block_(block != nullptr),
      quiet_(option != nullptr && option->quiet) {
  // The warnings below print name_, so it is copied first.
  base::CopyTerminated(name_, name);
  size_t block_size = size_;
  if (!external_block_) {
    // Only the space gets the doubled size: for a size of 1000, size_ is 992 (a multiple of 16)
    // and the block has 1984 bytes.
    block_size *= 2;
    block_ = malloc(block_size);
    if (block_ == nullptr) {
      platform::Log("[KroQam] warning : couldn't allocate memory block %u bytes (name = %s)\n",
                    (size + 4095) & ~4095u, name_);
    }
  }
  if (size_ <= kManagementBytes) {
    platform::Log("heap_size(%d) is too small. mspace takes %d bytes for it's management area.\n",
                  size_, kManagementBytes);
  }
  if (space_.Create(block_, block_size)) EnterList();
}

HeapAllocator::~HeapAllocator() {
  // DoCommand reads the space of each listed heap, so the heap leaves the list before its space
  // goes.
  LeaveList();
  space_.Destroy();
  if (!external_block_) free(block_);
}

void* HeapAllocator::kro_qam_malloc(uint32_t size) {
  return Allocate(size, alignof(std::max_align_t));
}

void HeapAllocator::kro_qam_free(void* memory) { space_.Free(memory); }

void* HeapAllocator::kro_qam_realloc(void* memory, uint32_t size) {
  void* resized = space_.Reallocate(memory, size);
  if (resized == nullptr) WarnFull(size);
  return resized;
}

void* HeapAllocator::kro_qam_calloc(uint32_t count, uint32_t size) {
  // In 32 bits, 65536 * 65536 would wrap to 0 and yield a block that is far too small. The 64-bit
  // product is capped for systems where size_t is narrower.
  const size_t total = std::min<uint64_t>(uint64_t{count} * size, SIZE_MAX);
  void* memory = Allocate(total, alignof(std::max_align_t));
  if (memory != nullptr) memset(memory, 0, total);
  return memory;
}

void* HeapAllocator::kro_qam_memalign(uint32_t alignment, uint32_t size) {
  // An alignment of 24 becomes 32, and 0 becomes 1.
  return Allocate(size, std::bit_ceil(size_t{alignment}));
}

uint32_t HeapAllocator::kro_qam_musable_size(void* memory) {
  return memory != nullptr ? space_.UsableSize(memory) : 0;
}

void HeapAllocator::GetRange(void** base, uint32_t* size) {
  *base = block_;
  *size = size_;
}

int32_t HeapAllocator::QueryInfo(HeapInfo* info) {
  *info = {.kind = 1, .free_bytes = GetFreeSize()};
  return 0;
}

void HeapAllocator::kro_qam_dump_heap_status() {
  platform::Log("total free size = %d bytes / num of free spaces = 1\n", GetFreeSize());
}

void* HeapAllocator::Allocate(size_t size, size_t alignment) {
  void* memory = space_.Allocate(alignment, size);
  if (memory == nullptr) WarnFull(size);
  return memory;
}

void HeapAllocator::WarnFull(size_t size) const {
  if (quiet_) return;
  platform::Log("[KroQam] warning : couldn't allocate memory %u bytes (name = %s)\n",
                static_cast<uint32_t>(std::min<size_t>(size, UINT32_MAX)), name_);
}

void* HeapAllocator::Resource::do_allocate(size_t size, size_t alignment) {
  void* memory = heap_.Allocate(size, alignment);
  if (memory != nullptr) return memory;
  heap_.refusals_++;
  throw std::bad_alloc();
}

void HeapAllocator::Resource::do_deallocate(void* memory, size_t, size_t) {
  heap_.kro_qam_free(memory);
}

bool HeapAllocator::Resource::do_is_equal(const memory_resource& other) const noexcept {
  // A block must go back to the heap it came from, so the resources of two heaps are never equal.
  return this == &other;
}

}  // namespace qam::memory
