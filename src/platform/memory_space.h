// An allocator over one block of memory: constant time, 16-byte aligned blocks, no lock, no static
// state. The space keeps its own records inside the block.
//
// It finds blocks freed twice, foreign pointers and writes past a block's end when it comes by
// them, and then ends the process with a message: going on would spread the damage. The address
// sanitizer sees what is handed out and reports everything else at once.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

class MemorySpace {
 public:
  // A space over `size` bytes at `block`, which outlive it; null when they are too few to manage.
  // Of more than 4 GiB the rest is not used.
  static MemorySpace* Create(void* block, size_t size);
  // Ends the space with all that is allocated in it; the block is its owner's again.
  void Destroy();

  // Null when no free piece is large enough. A size of 0 gives a block of its own.
  void* Allocate(size_t size);
  // `alignment` is a power of two.
  void* AllocateAligned(size_t alignment, size_t size);
  // Stays in place if what follows is free or the size shrinks. Null when there is no room;
  // `memory` then stays as it was. Null `memory` is a new allocation.
  void* Reallocate(void* memory, size_t size);
  // Null is allowed.
  void Free(void* memory);

  // What the caller may use of an allocated block: at least the size that was asked for.
  static size_t UsableSize(const void* memory);

  // The bytes that can be handed out in all, and those in use; both count each block's own record.
  size_t size() const;
  size_t used() const;

 private:
  struct Block;
  struct Links {
    Links* next;
    Links* previous;
  };
  static constexpr size_t kClassWords = 7;

  MemorySpace(Links* lists, size_t list_count, Block* first, size_t size);
  bool Contains(const Block* block) const;
  Block* BlockInUse(const void* memory) const;
  Block* FindFree(size_t size) const;
  void AddFree(Block* block, size_t size);
  void RemoveFree(Block* block);
  void* Use(Block* block, size_t whole, size_t size);

  // One ring of free blocks for each class of sizes, and a bit for each class that has any.
  Links* const lists_;
  uint64_t filled_[kClassWords] = {};
  Block* const first_;
  const size_t size_;
  size_t used_ = 0;
};

}  // namespace platform
