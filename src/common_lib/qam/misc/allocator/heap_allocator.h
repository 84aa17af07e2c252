// The heap of the application framework (qam). It has a name and a fixed size. Each service takes
// its memory from a heap of its own, so a service that needs too much can't take it from the
// others.
//
// A heap may be used from any thread. It may also be a static object, and be used before `main`
// begins.
//
// If a program damages a heap, the process ends with a message as soon as the heap notices it. It
// notices that a block is freed twice, that a pointer isn't from this heap, and that somebody has
// written past the end of a block.
#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory_resource>

#include "common_lib/qam/misc/allocator/memory_allocator.h"
#include "platform/shared_space.h"

namespace qam::memory {

struct HeapInfo {
  int32_t kind;  // always 1
  uint32_t free_bytes;
};

class HeapAllocator final : public MemoryAllocator {
 public:
  struct Option {
    uint32_t reserved[2];
    bool quiet;        // prints no warning when an allocation fails
    bool second_flag;  // not used
  };

  // Makes a heap of `size` bytes. If `block` is not null, the heap uses that memory, which belongs
  // to the caller.
  //
  // If `block` is null, the heap allocates its own memory, twice as much as `size` says, because
  // the sizes of the services' heaps were chosen for 32-bit pointers. The heap still reports
  // `size`.
  //
  // If there is no memory for the heap, every allocation from it fails.
  HeapAllocator(void* block, uint32_t size, const char* name, const Option* option);
  // Frees the heap's memory, with all blocks that are still in use.
  ~HeapAllocator() override;
  HeapAllocator(const HeapAllocator&) = delete;
  HeapAllocator& operator=(const HeapAllocator&) = delete;

  // Lets standard containers use this heap: std::pmr::vector<int> v(heap.resource()). They throw
  // std::bad_alloc when the heap is full.
  std::pmr::memory_resource* resource() { return &resource_; }

  // Returns a block that is aligned to 16 bytes. If the heap is full, prints a warning and returns
  // null.
  void* kro_qam_malloc(uint32_t size);
  void kro_qam_free(void* memory);
  // Changes the size of a block, which may move. If the heap is full, prints a warning and returns
  // null, and the old block stays as it is.
  void* kro_qam_realloc(void* memory, uint32_t size);
  // Returns a block for `count` objects of `size` bytes, filled with zeros. If the heap is full,
  // prints a warning and returns null.
  void* kro_qam_calloc(uint32_t count, uint32_t size);
  // Returns a block with the given alignment, which is raised to the next power of two if it isn't
  // one. If the heap is full, prints a warning and returns null.
  void* kro_qam_memalign(uint32_t alignment, uint32_t size);
  // Returns how many bytes of a block may be used: at least as many as the caller has asked for.
  // Returns 0 for null.
  uint32_t kro_qam_musable_size(void* memory);
  // Does nothing.
  void kro_qam_mtrim() {}

  int32_t GetType() override { return 0; }
  const char* GetName() override { return name_; }
  void GetRange(void** base, uint32_t* size) override;
  // Returns how many bytes are free. That can be more than the size of the heap, because a heap
  // with memory of its own has twice as much as it reports.
  uint32_t GetFreeSize() override { return space_.use().left; }
  int32_t QueryInfo(HeapInfo* info);

  // Returns how many bytes are in use now.
  uint32_t used_bytes() { return space_.use().used; }
  // Returns the largest number of bytes that have been in use at the same time.
  uint32_t peak_bytes() { return space_.use().peak; }
  // Returns how many times a container has thrown std::bad_alloc because the heap was full.
  uint32_t refusals() const { return refusals_; }

  // The functions whose names end in _d do the same as those without it. Debugging builds of the
  // system's libraries call them and add the source file, the line and flags, which aren't used.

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

  // Prints how many bytes are free.
  void kro_qam_dump_heap_info(int32_t) { kro_qam_dump_heap_status(); }
  // Prints how many bytes are free.
  void kro_qam_dump_heap_status();
  // Does nothing and returns 0.
  int32_t kro_qam_report_memoryblocks(void (*)(void*), void*) { return 0; }
  // Does nothing and returns 0: the heap notices damage by itself.
  int32_t kro_qam_check_memorybounds() { return 0; }
  // Does nothing and returns 0.
  int32_t kro_qam_check_memoryleaks(int32_t, int32_t) { return 0; }
  // Does nothing and returns 0: the heap notices damage by itself.
  int32_t CheckMemoryBounds(void*) { return 0; }

  // Starts the list of heaps that DoCommand prints. It contains `first` and every heap that is made
  // from now on, until that heap is destroyed. Nothing in this process calls this.
  static void initializeAllocatorList(HeapAllocator* first);
  // Ends the list of heaps. The argument isn't used.
  static void finalizeAllocatorList(HeapAllocator* heap);
  // Returns whether a heap is in the list of heaps.
  static bool is_register_allocator(HeapAllocator* heap);
  // Prints the list of heaps with their sizes and what is in use. The arguments aren't used.
  static void DoCommand(const char* command, void* argument);

 private:
  // Passes a container's requests on to the heap.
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
