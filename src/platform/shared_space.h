// A memory space (memory_space.h) that several threads may use at the same time. Every named heap
// of the process is one.
#pragma once

#include <cstddef>

#include "platform/heap_lock.h"
#include "platform/memory_space.h"

namespace platform {

// The functions work like those of the same name in MemorySpace. Before Create and after Destroy,
// every allocation returns null. A static SharedSpace is usable before `main`, since it is
// initialised at compile time.
class SharedSpace {
 public:
  // Makes a space of the `size` bytes at `block`. Returns false if `block` is null or too small.
  bool Create(void* block, size_t size);
  void Destroy();

  void* Allocate(size_t alignment, size_t size);
  void* Reallocate(void* memory, size_t size);
  void Free(void* memory);
  size_t UsableSize(const void* memory);

  // All numbers are bytes.
  struct Use {
    size_t size;
    size_t left;
    size_t used;
    size_t peak;  // the most that were ever used at the same time
  };
  // Returns how full the space is, or zeros before Create and after Destroy.
  Use use();

 private:
  void NotePeak() REQUIRES(lock_);

  HeapLock lock_;
  MemorySpace* space_ GUARDED_BY(lock_) = nullptr;
  size_t peak_ GUARDED_BY(lock_) = 0;
};

}  // namespace platform
