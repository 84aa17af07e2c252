// A named heap of a fixed size with a lock of its own: each service keeps what it allocates in one,
// so that none can starve the others.
//
// Heaps are built by static initialisers too, so nothing here or below needs one. All operations
// are safe from any thread. What damages the heap (freeing twice, freeing a foreign pointer,
// writing past a block's end) ends the process with a message when it comes to light.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory_resource>

#include "common_lib/qam/misc/allocator/memory_allocator.h"
#include "platform/shared_space.h"

namespace qam::memory {

struct HeapInfo {
  int32_t kind;  // 1 when a heap filled it
  uint32_t free_bytes;
};

class HeapAllocator final : public MemoryAllocator {
 public:
  struct Option {
    uint32_t reserved[2];
    bool quiet;  // no warning line when an allocation fails
    bool second_flag;
  };

  // A heap of `size` bytes. With `block` it lives in the caller's memory, which it never frees;
  // without, it makes its own block, twice as large: sizes were chosen for 32-bit pointers, and the
  // size that the heap reports stays as given. A heap that got no memory still constructs; each
  // allocation from it then fails.
  HeapAllocator(void* block, uint32_t size, const char* name, const Option* option);
  // Blocks still allocated vanish with the heap.
  ~HeapAllocator() override;
  HeapAllocator(const HeapAllocator&) = delete;
  HeapAllocator& operator=(const HeapAllocator&) = delete;

  // The heap as the standard containers want it: std::pmr::vector<int> v(heap.resource()). Throws
  // std::bad_alloc when the heap is full.
  std::pmr::memory_resource* resource() { return &resource_; }

  // Null when there is no room, with a warning line unless the heap is quiet. Blocks are aligned to
  // 16 bytes.
  void* kro_qam_malloc(uint32_t size);
  void kro_qam_free(void* memory);
  void* kro_qam_realloc(void* memory, uint32_t size);
  void* kro_qam_calloc(uint32_t count, uint32_t size);
  // An alignment that is no power of two is raised to the next one.
  void* kro_qam_memalign(uint32_t alignment, uint32_t size);
  // What the caller may use of a block: at least the size that was asked for.
  uint32_t kro_qam_musable_size(void* memory);
  void kro_qam_mtrim() {}

  int32_t GetType() override { return 0; }
  const char* GetName() override { return name_; }
  void GetRange(void** base, uint32_t* size) override;
  // Of the whole block, so it may be more than the size that the heap reports.
  uint32_t GetFreeSize() override { return space_.use().left; }
  int32_t QueryInfo(HeapInfo* info);

  // The bytes handed out and not yet freed, and the most there ever were.
  uint32_t used_bytes() { return space_.use().used; }
  uint32_t peak_bytes() { return space_.use().peak; }
  // How often resource() has thrown.
  uint32_t refusals() const { return refusals_; }

  // Debug forms. Source file, line and flags are not used.
  void* kro_qam_malloc_d(uint32_t size, const char*, int32_t, uint32_t) {
    return kro_qam_malloc(size);
  }
  void kro_qam_free_d(void* memory, const char*, int32_t, uint32_t) { kro_qam_free(memory); }
  void* kro_qam_realloc_d(void* memory, uint32_t size, const char*, int32_t, uint32_t) {
    return kro_qam_realloc(memory, size);
  }
  void* kro_qam_calloc_d(uint32_t count, uint32_t size, const char*, int32_t, uint32_t) {
    return kro_qam_calloc(count, size);
  }
  void* kro_qam_memalign_d(uint32_t alignment, uint32_t size, const char*, int32_t, uint32_t) {
    return kro_qam_memalign(alignment, size);
  }

  // Diagnostics. The dumps print the free bytes; the checks find nothing, since the heap checks
  // itself as it works.
  void kro_qam_dump_heap_info(int32_t) { kro_qam_dump_heap_status(); }
  void kro_qam_dump_heap_status();
  int32_t kro_qam_report_memoryblocks(void (*)(void*), void*) { return 0; }
  int32_t kro_qam_check_memorybounds() { return 0; }
  int32_t kro_qam_check_memoryleaks(int32_t, int32_t) { return 0; }
  int32_t CheckMemoryBounds(void*) { return 0; }

  // The list of all heaps, for the dump that DoCommand prints. Heaps built while it exists are in
  // it until they are destroyed.
  static void initializeAllocatorList(HeapAllocator* first);
  static void finalizeAllocatorList(HeapAllocator* heap);
  static bool is_register_allocator(HeapAllocator* heap);
  static void DoCommand(const char* command, void* argument);

 private:
  // Forwards to the heap.
  class Resource final : public std::pmr::memory_resource {
   public:
    explicit Resource(HeapAllocator& heap) : heap_(heap) {}

   private:
    void* do_allocate(size_t size, size_t alignment) override;
    void do_deallocate(void* memory, size_t size, size_t alignment) override;
    bool do_is_equal(const memory_resource& other) const noexcept override;
    HeapAllocator& heap_;
  };

  void* Allocate(size_t size, size_t alignment);
  void WarnFull(size_t size) const;
  void EnterList();
  void LeaveList();

  platform::SharedSpace space_;
  void* block_;
  uint32_t size_;
  char name_[32];
  bool external_block_;
  bool quiet_;
  std::atomic<uint32_t> refusals_ = 0;
  Resource resource_{*this};
};

}  // namespace qam::memory
