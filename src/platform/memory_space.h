// An allocator over one block of memory: constant time, 16-byte aligned blocks, no lock, no static
// state. The space keeps its own records inside the block.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

class MemorySpace {
 public:
  // A space over `size` bytes at `block`, which outlive it; null when they are too few to manage.
  // There is nothing to destroy: a space ends with its block.
  static MemorySpace* Create(void* block, size_t size);

  // Null when no free piece is large enough. A size of 0 gives a block of its own.
  void* Allocate(size_t size);
  // `alignment` is a power of two.
  void* AllocateAligned(size_t alignment, size_t size);
  // Null when there is no room; `memory` then stays as it was. Null `memory` is a new allocation.
  void* Reallocate(void* memory, size_t size);
  // Null is allowed. A pointer that is no block of this space, or a block freed twice, ends the
  // process with a message: going on would corrupt the heap.
  void Free(void* memory);

  // What the caller may use of an allocated block: at least the size that was asked for.
  static size_t UsableSize(const void* memory);

  // The bytes that can be handed out in all, and those in use; both count each block's own record.
  size_t size() const;
  size_t used() const;
};

}  // namespace platform
