// An allocator that hands out the parts of one large block of memory. It keeps its own records
// inside that block. It has no lock: SharedSpace (shared_space.h) adds one.
//
// An allocation takes constant time and is aligned to 16 bytes. It takes longer only if no free
// piece is large enough: then the small pieces that were freed are first joined with their
// neighbours.
//
// If memory is freed twice, if a pointer comes from elsewhere, or if somebody has written past the
// end of their memory, the allocator notices when it next looks at the records there. It then ends
// the process with a message, because continuing would spread the damage. Under the address
// sanitizer every wrong access is reported at once.
#pragma once

#include <cstddef>
#include <cstdint>

namespace platform {

class MemorySpace {
 public:
  // Makes a space of the `size` bytes at `block`, which must outlive it. Returns null if they are
  // too few to manage. Bytes beyond the first 2 GiB are not used.
  static MemorySpace* Create(void* block, size_t size);
  // Ends the space and everything that is allocated in it. Its owner may use the large block again.
  void Destroy();

  // Returns null if no free piece is large enough. In a nearly full space, it may also overlook a
  // piece that is only just large enough. Even memory of size 0 has an address of its own.
  void* Allocate(size_t size);
  // Allocates memory whose address is a multiple of `alignment`, a power of two.
  void* AllocateAligned(size_t alignment, size_t size);
  // Changes the size of allocated memory, and moves it only if there isn't enough room after it.
  // Returns null if there is no room at all; in that case, `memory` stays as it was. If `memory` is
  // null, this is a new allocation.
  void* Reallocate(void* memory, size_t size);
  // Frees allocated memory. Does nothing if `memory` is null.
  void Free(void* memory);

  // Returns how many bytes of allocated memory the caller may use: at least as many as were asked
  // for.
  static size_t UsableSize(const void* memory);

  // Returns the size of the whole space without its own records. Each allocation takes 8 bytes more
  // than its caller may use.
  size_t size() const;
  // Returns how many bytes are allocated at the moment, without the 8 more that each allocation
  // takes.
  size_t used() const;
  // Returns how many bytes are still free.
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

  // The first free block of each class of sizes, or null. memory_space.cc explains the classes.
  Block** const lists_;
  // One bit for each class, which is set if the class has a free block.
  uint64_t filled_[kClassWords] = {};
  // For each small size, the last freed block that hasn't been joined with its neighbours yet.
  Block* resting_[kLargestResting / 16 + 1] = {};
  Block* const first_;
  const size_t size_;
  size_t used_ = 0;
  size_t left_ = size_;
};

}  // namespace platform
