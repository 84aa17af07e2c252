// Two-level segregated fit. The space is one row of blocks without gaps; free neighbours are joined
// at once. Free blocks are listed by classes of sizes, and a bit for each class tells whether its
// list holds any, so a block that is large enough is found by looking at a few words.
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
constexpr size_t kLargestSpace = 0xfffffff0;  // records keep sizes in 32 bits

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
// "before" is the end of the caller's memory in front, too; it says where the block in front begins
// only while that one is free. A record of size 0 ends the row.
struct MemorySpace::Block {
  enum Flag : uint32_t { kInUse = 0, kFree = 1, kAfterFree = 2 };

  Block* before;
  uint32_t size_and_flags;
  uint32_t seal;
  Links links;  // only while the block is free

  static constexpr size_t kRecordSize = 8;
  static constexpr size_t kEndSize = 16;  // "before" and the last record

  // The size of a block with `size` bytes for the caller; too large for any space if that is.
  static size_t SizeFor(size_t size) {
    const size_t needed = RoundUp(std::min(size, kLargestSpace) + kRecordSize, kAlignment);
    return std::max(needed, sizeof(Block));
  }
  static Block* Of(const void* memory) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(memory) - offsetof(Block, links));
  }
  void* memory() { return &links; }
  Block* After(size_t size) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(this) + size);
  }

  size_t size() const { return size_and_flags & ~uint32_t{kAlignment - 1}; }
  bool Is(Flag flag) const { return size_and_flags & flag; }
  void Set(size_t size, Flag flag) {
    size_and_flags = static_cast<uint32_t>(size) | flag;
    seal = Seal();
  }
  // Tells a block in use whether the one in front of it is free.
  void SetAfterFree(bool after_free) {
    Check();
    Set(size(), after_free ? kAfterFree : kInUse);
  }

  // The seal is wrong if the record was overwritten, became part of another block or never was a
  // record. Nothing is changed on the word of a record that was not checked.
  void Check() const {
    if (seal != Seal()) Stop();
  }
  [[noreturn]] void Stop() const {
    LogLastWords("memory space: freed twice, foreign or damaged: block %p\n",
                 static_cast<const void*>(&links));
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
  const size_t own_size = RoundUp(sizeof(MemorySpace) + list_count * sizeof(Links), kAlignment);
  if (size < own_size + sizeof(Block) + Block::kEndSize) return nullptr;

  char* const begin = static_cast<char*>(block);
  auto* lists = reinterpret_cast<Links*>(begin + sizeof(MemorySpace));
  auto* first = reinterpret_cast<Block*>(begin + own_size);
  auto* space =
      new (block) MemorySpace(lists, list_count, first, size - own_size - Block::kEndSize);
  ASAN_POISON_MEMORY_REGION(block, size);
  return space;
}

MemorySpace::MemorySpace(Links* lists, size_t list_count, Block* first, size_t size)
    : lists_(lists), first_(first), size_(size) {
  // A search looks at the class above the one it wants, too.
  static_assert(ClassOf(kLargestSpace) + 1 < 64 * kClassWords);
  for (Links* list = lists; list != lists + list_count; ++list) *list = {list, list};
  first->After(size)->Set(0, Block::kInUse);
  AddFree(first, size);
}

void MemorySpace::Destroy() {
  [[maybe_unused]] const void* end = first_->After(size_ + Block::kEndSize);
  ASAN_UNPOISON_MEMORY_REGION(this, static_cast<const char*>(end) - reinterpret_cast<char*>(this));
}

void* MemorySpace::Allocate(size_t size) {
  size = Block::SizeFor(size);
  Block* block = FindFree(size);
  if (block == nullptr) return nullptr;
  RemoveFree(block);
  return Use(block, block->size(), size);
}

void* MemorySpace::AllocateAligned(size_t alignment, size_t size) {
  if (alignment <= kAlignment) return Allocate(size);
  size = Block::SizeFor(size);
  Block* block = FindFree(size + alignment + kAlignment);
  if (block == nullptr) return nullptr;
  RemoveFree(block);

  // What lies in front of the aligned address becomes a free block, so it must be large enough.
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
  const size_t old_size = block->size();
  const size_t new_size = Block::SizeFor(size);
  Block* next = block->After(old_size);
  const size_t whole = old_size + (next->Is(Block::kFree) ? next->size() : 0);
  if (new_size <= whole) {
    if (next->Is(Block::kFree)) RemoveFree(next);
    used_ -= old_size;
    return Use(block, whole, new_size);
  }

  void* moved = Allocate(size);
  if (moved == nullptr) return nullptr;
  memcpy(moved, memory, UsableSize(memory));
  Free(memory);
  return moved;
}

void MemorySpace::Free(void* memory) {
  if (memory == nullptr) return;
  Block* block = BlockInUse(memory);
  size_t size = block->size();
  used_ -= size;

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
    block->seal = 0;  // no block any more: a second Free shall notice
    block = before;
  }
  AddFree(block, size);
}

size_t MemorySpace::UsableSize(const void* memory) {
  const Block* block = Block::Of(memory);
  block->Check();
  return block->size() - Block::kRecordSize;
}

size_t MemorySpace::size() const { return size_; }
size_t MemorySpace::used() const { return used_; }

bool MemorySpace::Contains(const Block* block) const {
  return reinterpret_cast<uintptr_t>(block) - reinterpret_cast<uintptr_t>(first_) < size_;
}

MemorySpace::Block* MemorySpace::BlockInUse(const void* memory) const {
  Block* block = Block::Of(memory);
  if (!Contains(block) || block->Is(Block::kFree)) block->Stop();
  block->Check();
  return block;
}

// The first free block of the size's own class may be large enough; in any class above, all are.
MemorySpace::Block* MemorySpace::FindFree(size_t size) const {
  if (size > size_) return nullptr;
  size_t size_class = ClassOf(size);
  const Links* list = &lists_[size_class];
  if (list->next != list && Block::Of(list->next)->size() >= size) return Block::Of(list->next);

  ++size_class;
  size_t word = size_class / 64;
  uint64_t classes = filled_[word] & (~uint64_t{0} << size_class % 64);
  while (classes == 0) {
    if (++word == kClassWords) return nullptr;
    classes = filled_[word];
  }
  return Block::Of(lists_[64 * word + std::countr_zero(classes)].next);
}

// Makes a free block of `size` bytes, whose neighbours are in use.
void MemorySpace::AddFree(Block* block, size_t size) {
  block->Set(size, Block::kFree);
  Block* after = block->After(size);
  after->before = block;
  after->SetAfterFree(true);

  const size_t size_class = ClassOf(size);
  Links* list = &lists_[size_class];
  block->links = {list->next, list};
  list->next->previous = &block->links;
  list->next = &block->links;
  filled_[size_class / 64] |= uint64_t{1} << size_class % 64;
  ASAN_POISON_MEMORY_REGION(&block->size_and_flags, size);
}

void MemorySpace::RemoveFree(Block* block) {
  block->Check();
  Links* const links = &block->links;
  const auto [next, previous] = *links;
  if (next->previous != links || previous->next != links) block->Stop();
  next->previous = previous;
  previous->next = next;
  if (next == previous) {  // only the list itself is left in the ring
    const size_t size_class = next - lists_;
    filled_[size_class / 64] &= ~(uint64_t{1} << size_class % 64);
  }
}

// Hands out `size` of the `whole` bytes at `block`, which is in no list. What is left becomes a
// free block if it is large enough for one. The neighbour after `whole` is in use.
void* MemorySpace::Use(Block* block, size_t whole, size_t size) {
  if (whole - size < sizeof(Block)) size = whole;
  block->Set(size, block->Is(Block::kAfterFree) ? Block::kAfterFree : Block::kInUse);
  Block* after = block->After(size);
  if (size == whole) {
    after->SetAfterFree(false);
  } else {
    AddFree(after, whole - size);
  }
  used_ += size;
  ASAN_UNPOISON_MEMORY_REGION(block->memory(), size - Block::kRecordSize);
  return block->memory();
}

}  // namespace platform

#if defined(__clang__)
#pragma clang attribute pop
#endif
