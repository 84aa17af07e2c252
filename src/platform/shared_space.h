// A memory space that threads share, with its lock and its peak. Every named heap is made of one.
#pragma once

#include <cstddef>

#include "platform/heap_lock.h"
#include "platform/memory_space.h"

namespace platform {

// Its functions do what those of MemorySpace do. Before Create and after Destroy no allocation
// finds room. A static one needs no initialiser at run time, so it is usable before `main`.
class SharedSpace {
 public:
  // False when the block is null or too small to manage.
  bool Create(void* block, size_t size);
  void Destroy();

  void* Allocate(size_t alignment, size_t size);
  void* Reallocate(void* memory, size_t size);
  void Free(void* memory);
  size_t UsableSize(const void* memory);

  // In bytes; zeros when there is no space.
  struct Use {
    size_t size;
    size_t left;
    size_t used;
    size_t peak;  // the most that ever were used
  };
  Use use();

 private:
  void NotePeak() REQUIRES(lock_);

  HeapLock lock_;
  MemorySpace* space_ GUARDED_BY(lock_) = nullptr;
  size_t peak_ GUARDED_BY(lock_) = 0;
};

}  // namespace platform
