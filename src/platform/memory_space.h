// An allocator over one block of memory: constant time, 16-byte aligned blocks, no lock, no static
// state. The space keeps its own records inside the block. Only a request for which no free piece
// is large enough takes longer: small blocks that were freed are then joined with their neighbours.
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

  // The bytes that can be handed out in all. Each block takes 8 more than its caller may use.
  size_t size() const;
  // The bytes that callers may use at the moment.
  size_t used() const;
  // The bytes that can still be handed out.
  size_t left() const;

 private:
  struct Block;
  static constexpr size_t kClassWords = 7;
  static constexpr size_t kLargestResting = 512;

  MemorySpace(Block** lists, Block* first, size_t size);
  bool Contains(const Block* block) const;
  Block* BlockInUse(const void* memory) const;
  bool Resize(Block* block, size_t size);
  Block* TakeResting(size_t size);
  bool FreeResting();
  Block* TakeFree(size_t size);
  Block* FindFree(size_t size) const;
  void MakeFree(Block* block);
  void AddFree(Block* block, size_t size);
  void RemoveFree(Block* block);
  void* Use(Block* block, size_t whole, size_t size);
  void* HandOut(Block* block);
  void TakeBack(Block* block);

  // For each class of sizes the first free block, and a bit if there is one.
  Block** const lists_;
  uint64_t filled_[kClassWords] = {};
  // For each small size the block that came to rest last.
  Block* resting_[kLargestResting / 16 + 1] = {};
  Block* const first_;
  const size_t size_;
  size_t used_ = 0;
  size_t left_ = size_;
};

}  // namespace platform
