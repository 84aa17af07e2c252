// Two-level segregated fit. The space is one row of blocks without gaps. Free neighbours are
// joined, and free blocks are listed by classes of sizes. A bit for each class tells whether its
// list holds any, so a block that is large enough is found by looking at a few words.
//
// Most blocks are small, and soon another one of the same size is wanted. A small block that is
// freed therefore first rests in a stack for its size, and its neighbours treat it as a block in
// use. Resting blocks become free blocks only when no free block is large enough for a request.
#include "platform/memory_space.h"

#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>
#include <memory>

#include "base/poison.h"
#include "platform/log.h"

// The address sanitizer is told what is handed out; only the code below may touch the rest.
#if defined(__clang__)
#pragma clang attribute push(__attribute__((no_sanitize("address"))), apply_to = function)
#endif

namespace platform {
namespace {

constexpr size_t kAlignment = 16;
// Records keep sizes in 32 bits. With half of what these can hold, a size and an alignment can be
// added even where size_t has no more bits.
constexpr size_t kLargestSpace = 0x7ffffff0;

constexpr size_t RoundUp(size_t size, size_t alignment) {
  return (size + alignment - 1) & ~(alignment - 1);
}

// Classes are spaced like floating-point numbers: up to 512 bytes each size has its own, above that
// there are 16 for each power of two.
constexpr size_t ClassOf(size_t size) {
  const size_t units = size / kAlignment;
  const int exponent = std::bit_width(units | 16) - 5;
  return 16 * exponent + (units >> exponent);
}

}  // namespace

// A block's record lies right before the caller's memory:
//
//   | before | record | caller's memory ... | before | record | caller's memory ...
//
// "before" is also the end of the previous caller's memory. Only while the previous block is free
// does "before" say where that block begins. A record of size 0 ends the row.
struct alignas(kAlignment) MemorySpace::Block {
  enum Flag : uint32_t { kInUse = 0, kFree = 1, kResting = 2, kAfterFree = 4 };

  // Even a pointer of 4 bytes takes 8 here, so that the caller's memory is aligned on every
  // machine.
  alignas(8) Block* before;
  alignas(8) uint32_t size_and_flags;
  uint32_t seal;
  // The neighbours in its list or stack, while the block is free or resting.
  Block* next;
  Block* previous;

  // What a caller can't use of a block: its size and its seal.
  static constexpr size_t kRecordSize = 8;
  static constexpr size_t kEndSize = 16;  // "before" and the last record

  // Returns the size of a block with `size` bytes for the caller. If `size` is too large for any
  // space, so is the result.
  static size_t SizeFor(size_t size) {
    const size_t needed = RoundUp(std::min(size, kLargestSpace) + kRecordSize, kAlignment);
    return std::max(needed, sizeof(Block));
  }
  static Block* Of(const void* memory) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(memory) - offsetof(Block, next));
  }
  void* memory() { return &next; }
  Block* After(size_t size) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(this) + size);
  }

  size_t size() const { return size_and_flags & ~uint32_t{kAlignment - 1}; }
  bool Is(Flag flag) const { return size_and_flags & flag; }
  void Set(size_t size, Flag flag) {
    size_and_flags = static_cast<uint32_t>(size) | flag;
    seal = Seal();
  }
  void SetFlag(Flag flag, bool on) {
    Check();
    size_and_flags = on ? size_and_flags | flag : size_and_flags & ~flag;
    seal = Seal();
  }

  // The seal is wrong if the record was overwritten, became part of another block or never was a
  // record. No record is relied on before it has been checked.
  void Check() const {
    if (seal != Seal()) Stop();
  }
  [[noreturn]] void Stop() const {
    LogLastWords("memory space: freed twice, foreign or damaged: block %p\n",
                 static_cast<const void*>(&next));
    abort();
  }

 private:
  uint32_t Seal() const {
    return size_and_flags ^ static_cast<uint32_t>(reinterpret_cast<uintptr_t>(this)) ^ 0x9e3779b9;
  }
};

MemorySpace* MemorySpace::Create(void* block, size_t size) {
  if (!std::align(kAlignment, sizeof(MemorySpace), block, size)) return nullptr;
  size = std::min(size, kLargestSpace) & ~(kAlignment - 1);
  const size_t list_count = ClassOf(size) + 1;
  const size_t own_size = RoundUp(sizeof(MemorySpace) + list_count * sizeof(Block*), kAlignment);
  if (size < own_size + sizeof(Block) + Block::kEndSize) return nullptr;

  char* const begin = static_cast<char*>(block);
  auto* lists = reinterpret_cast<Block**>(begin + sizeof(MemorySpace));
  auto* first = reinterpret_cast<Block*>(begin + own_size);
  std::fill_n(lists, list_count, nullptr);
  auto* space = new (block) MemorySpace(lists, first, size - own_size - Block::kEndSize);
  ASAN_POISON_MEMORY_REGION(block, size);
  return space;
}

MemorySpace::MemorySpace(Block** lists, Block* first, size_t size)
    : lists_(lists), first_(first), size_(size) {
  // A search may look at the class above that of the largest size.
  static_assert(ClassOf(kLargestSpace) + 1 < 64 * kClassWords);
  first->After(size)->Set(0, Block::kInUse);
  AddFree(first, size);
}

void MemorySpace::Destroy() {
  [[maybe_unused]] const void* end = first_->After(size_ + Block::kEndSize);
  ASAN_UNPOISON_MEMORY_REGION(this, static_cast<const char*>(end) - reinterpret_cast<char*>(this));
}

void* MemorySpace::Allocate(size_t size) {
  size = Block::SizeFor(size);
  if (Block* block = TakeResting(size)) return HandOut(block);
  Block* block = TakeFree(size);
  return block != nullptr ? Use(block, block->size(), size) : nullptr;
}

void* MemorySpace::AllocateAligned(size_t alignment, size_t size) {
  if (alignment <= kAlignment) return Allocate(size);
  if (alignment > left_) return nullptr;  // the sum below may not fit a size_t of 32 bits
  size = Block::SizeFor(size);
  Block* block = TakeFree(size + alignment + kAlignment);
  if (block == nullptr) return nullptr;

  // The part before the aligned address becomes a free block, so it must be large enough.
  size_t whole = block->size();
  const auto address = reinterpret_cast<uintptr_t>(block->memory());
  size_t gap = RoundUp(address, alignment) - address;
  if (gap != 0 && gap < sizeof(Block)) gap += alignment;
  if (gap != 0) {
    Block* front = block;
    block = front->After(gap);
    whole -= gap;
    block->Set(whole, Block::kInUse);
    AddFree(front, gap);
  }
  return Use(block, whole, size);
}

void* MemorySpace::Reallocate(void* memory, size_t size) {
  if (memory == nullptr) return Allocate(size);
  Block* block = BlockInUse(memory);
  if (Resize(block, size)) return memory;
  void* moved = Allocate(size);
  if (moved == nullptr) {
    FreeResting();  // there may be room after the block now
    return Resize(block, size) ? memory : nullptr;
  }
  memcpy(moved, memory, UsableSize(memory));
  Free(memory);
  return moved;
}

bool MemorySpace::Resize(Block* block, size_t size) {
  size = Block::SizeFor(size);
  size_t whole = block->size();
  Block* next = block->After(whole);
  if (next->Is(Block::kFree)) whole += next->size();
  if (size > whole) return false;
  if (next->Is(Block::kFree)) RemoveFree(next);
  TakeBack(block);
  Use(block, whole, size);
  return true;
}

void MemorySpace::Free(void* memory) {
  if (memory == nullptr) return;
  Block* block = BlockInUse(memory);
  TakeBack(block);
  if (block->size() > kLargestResting) return MakeFree(block);
  block->After(block->size())->Check();  // its caller may have written past its end
  block->SetFlag(Block::kResting, true);
  Block*& top = resting_[block->size() / kAlignment];
  block->next = top;
  top = block;
}

size_t MemorySpace::UsableSize(const void* memory) {
  const Block* block = Block::Of(memory);
  block->Check();
  return block->size() - Block::kRecordSize;
}

size_t MemorySpace::size() const { return size_; }
size_t MemorySpace::used() const { return used_; }
size_t MemorySpace::left() const { return left_; }

bool MemorySpace::Contains(const Block* block) const {
  return reinterpret_cast<uintptr_t>(block) - reinterpret_cast<uintptr_t>(first_) < size_;
}

MemorySpace::Block* MemorySpace::BlockInUse(const void* memory) const {
  Block* block = Block::Of(memory);
  if (!Contains(block) || block->Is(Block::kFree) || block->Is(Block::kResting)) block->Stop();
  block->Check();
  return block;
}

// Returns the block of exactly this size that was the last to come to rest, or null.
MemorySpace::Block* MemorySpace::TakeResting(size_t size) {
  if (size > kLargestResting) return nullptr;
  Block*& top = resting_[size / kAlignment];
  Block* block = top;
  if (block == nullptr) return nullptr;
  if (!Contains(block) || !block->Is(Block::kResting)) block->Stop();
  block->SetFlag(Block::kResting, false);
  top = block->next;
  return block;
}

// Turns all resting blocks into free blocks. Returns false if there are none.
bool MemorySpace::FreeResting() {
  bool any = false;
  for (size_t size = 0; size <= kLargestResting; size += kAlignment) {
    while (Block* block = TakeResting(size)) {
      MakeFree(block);
      any = true;
    }
  }
  return any;
}

// Takes a free block of at least `size` bytes out of its list; null if there is none.
MemorySpace::Block* MemorySpace::TakeFree(size_t size) {
  if (size > left_) return nullptr;
  Block* block = FindFree(size);
  if (block == nullptr && FreeResting()) block = FindFree(size);
  if (block != nullptr) RemoveFree(block);
  return block;
}

// In the size's own class, the first free block may be large enough. In higher classes, all are.
MemorySpace::Block* MemorySpace::FindFree(size_t size) const {
  size_t size_class = ClassOf(size);
  Block* first = lists_[size_class];
  if (first != nullptr && first->size() >= size) return first;

  ++size_class;
  size_t word = size_class / 64;
  uint64_t classes = filled_[word] & (~uint64_t{0} << size_class % 64);
  while (classes == 0) {
    if (++word == kClassWords) return nullptr;
    classes = filled_[word];
  }
  return lists_[64 * word + std::countr_zero(classes)];
}

// Makes one free block of `block`, which is in no list, and its free neighbours.
void MemorySpace::MakeFree(Block* block) {
  size_t size = block->size();
  Block* next = block->After(size);
  if (next->Is(Block::kFree)) {
    RemoveFree(next);
    size += next->size();
  }
  if (block->Is(Block::kAfterFree)) {
    Block* before = block->before;
    if (!Contains(before) || before->After(before->size()) != block) block->Stop();
    RemoveFree(before);
    size += before->size();
    block->seal = 0;  // no longer a block: a second Free must notice that
    block = before;
  }
  AddFree(block, size);
}

// Lists `size` bytes at `block` as a free block. Neither neighbour is free.
void MemorySpace::AddFree(Block* block, size_t size) {
  block->Set(size, Block::kFree);
  Block* after = block->After(size);
  after->before = block;
  after->SetFlag(Block::kAfterFree, true);

  const size_t size_class = ClassOf(size);
  Block*& first = lists_[size_class];
  block->next = first;
  block->previous = nullptr;
  if (first != nullptr) first->previous = block;
  first = block;
  filled_[size_class / 64] |= uint64_t{1} << size_class % 64;
}

void MemorySpace::RemoveFree(Block* block) {
  block->Check();
  const size_t size_class = ClassOf(block->size());
  Block* const next = block->next;
  Block* const previous = block->previous;
  Block*& link = previous != nullptr ? previous->next : lists_[size_class];
  if (link != block || (next != nullptr && next->previous != block)) block->Stop();
  link = next;
  if (next != nullptr) next->previous = previous;
  if (lists_[size_class] == nullptr) {
    filled_[size_class / 64] &= ~(uint64_t{1} << size_class % 64);
  }
}

// Hands out `size` of the `whole` bytes at `block`, which is in no list. What is left becomes a
// free block if it is large enough for one. The neighbour after `whole` is not free.
void* MemorySpace::Use(Block* block, size_t whole, size_t size) {
  if (whole - size < sizeof(Block)) size = whole;
  block->Set(size, block->Is(Block::kAfterFree) ? Block::kAfterFree : Block::kInUse);
  Block* after = block->After(size);
  if (size == whole) {
    after->SetFlag(Block::kAfterFree, false);
  } else {
    AddFree(after, whole - size);
  }
  return HandOut(block);
}

void* MemorySpace::HandOut(Block* block) {
  left_ -= block->size();
  used_ += block->size() - Block::kRecordSize;
  ASAN_UNPOISON_MEMORY_REGION(block->memory(), block->size() - Block::kRecordSize);
  return block->memory();
}

void MemorySpace::TakeBack(Block* block) {
  left_ += block->size();
  used_ -= block->size() - Block::kRecordSize;
  ASAN_POISON_MEMORY_REGION(block->memory(), block->size() - Block::kRecordSize);
}

}  // namespace platform

#if defined(__clang__)
#pragma clang attribute pop
#endif
