// Two-level segregated fit. The space is one row of blocks without gaps; free neighbours are joined
// at once. Free blocks are listed by classes of sizes, and a bit for each class tells whether its
// list holds any, so a block that is large enough is found by looking at a few words.
#include "platform/memory_space.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>

// The address sanitizer is told which memory is handed out; only the code below may touch the rest.
#if defined(__clang__)
#include <sanitizer/asan_interface.h>
#pragma clang attribute push(__attribute__((no_sanitize("address"))), apply_to = function)
#else
#define ASAN_POISON_MEMORY_REGION(address, size)
#define ASAN_UNPOISON_MEMORY_REGION(address, size)
#endif

namespace platform {
namespace {

constexpr size_t kAlignment = 16;
constexpr size_t kLargestSpace = size_t{1} << 39;  // the classes end there

[[noreturn]] void StopDamaged(const void* block) {
  fprintf(stderr, "memory space: damaged, foreign or freed block at %p\n", block);
  abort();
}

constexpr size_t RoundUp(size_t size, size_t alignment) {
  return (size + alignment - 1) & ~(alignment - 1);
}

// Classes are spaced like floating-point numbers: up to 512 bytes each size has its own, above that
// there are 16 for each power of two.
size_t ClassOf(size_t size) {
  const size_t units = size / kAlignment;
  const int exponent = std::max<int>(std::bit_width(units), 5) - 5;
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
  enum Flag : uint64_t { kInUse = 0, kFree = 1, kAfterFree = 2 };

  Block* before;
  uint64_t record;
  // Only while the block is free: the next one in its list, and the pointer that points here.
  Block* next;
  Block** link;

  static Block* Of(const void* memory) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(memory) - kAlignment);
  }
  void* memory() { return &next; }
  Block* After(size_t size) {
    return reinterpret_cast<Block*>(reinterpret_cast<uintptr_t>(this) + size);
  }

  void Set(size_t size, uint64_t flags) { record = Sealed(size | flags); }
  size_t size() const { return Value() & ~(kAlignment - 1); }
  bool Is(Flag flag) const { return Value() & flag; }

 private:
  // Size and flags take the lower 40 bits. Above them is a seal over them and the block's address,
  // which shows a record that was overwritten or never was one.
  static constexpr uint64_t kValueMask = (uint64_t{1} << 40) - 1;
  uint64_t Value() const {
    const uint64_t value = record & kValueMask;
    if (record != Sealed(value)) StopDamaged(this);
    return value;
  }
  uint64_t Sealed(uint64_t value) const {
    const uint64_t mixed = (value ^ reinterpret_cast<uintptr_t>(this)) * 0x9e3779b97f4a7c15;
    return (mixed & ~kValueMask) | value;
  }
};

namespace {

constexpr size_t kRecord = 8;
constexpr size_t kSmallestBlock = 32;  // holds the fields of a free block
constexpr size_t kEndOfRow = 16;

// The size of a block that gives the caller `size` bytes. What is too large for every space stays
// so.
constexpr size_t BlockSize(size_t size) {
  return std::max(RoundUp(std::min(size, kLargestSpace) + kRecord, kAlignment), kSmallestBlock);
}

}  // namespace

MemorySpace* MemorySpace::Create(void* block, size_t size) {
  if (!std::align(kAlignment, sizeof(MemorySpace), block, size)) return nullptr;
  size = std::min(size, kLargestSpace) & ~(kAlignment - 1);
  const size_t classes = ClassOf(size) + 1;
  const size_t own_size = RoundUp(sizeof(MemorySpace) + classes * sizeof(Block*), kAlignment);
  if (size < own_size + kSmallestBlock + kEndOfRow) return nullptr;

  char* const begin = static_cast<char*>(block);
  auto* lists = reinterpret_cast<Block**>(begin + sizeof(MemorySpace));
  std::fill_n(lists, classes, nullptr);
  auto* first = reinterpret_cast<Block*>(begin + own_size);
  auto* space = new (block) MemorySpace(lists, first, size - own_size - kEndOfRow);
  ASAN_POISON_MEMORY_REGION(block, size);
  return space;
}

MemorySpace::MemorySpace(Block** lists, Block* first, size_t size)
    : lists_(lists), first_(first), size_(size) {
  first->After(size)->Set(0, Block::kInUse);
  AddFree(first, size);
}

void MemorySpace::Destroy() {
  [[maybe_unused]] Block* const end = first_->After(size_ + kEndOfRow);
  ASAN_UNPOISON_MEMORY_REGION(this, reinterpret_cast<char*>(end) - reinterpret_cast<char*>(this));
}

void* MemorySpace::Allocate(size_t size) {
  size = BlockSize(size);
  Block* block = FindFree(size);
  if (block == nullptr) return nullptr;
  RemoveFree(block);
  return Use(block, block->size(), size);
}

void* MemorySpace::AllocateAligned(size_t alignment, size_t size) {
  if (alignment <= kAlignment) return Allocate(size);
  if (alignment > size_) return nullptr;
  size = BlockSize(size);
  Block* block = FindFree(size + alignment + kAlignment);
  if (block == nullptr) return nullptr;
  RemoveFree(block);

  // What lies in front of the aligned address becomes a free block, so it must be large enough.
  size_t whole = block->size();
  const auto address = reinterpret_cast<uintptr_t>(block->memory());
  size_t gap = RoundUp(address, alignment) - address;
  if (gap != 0 && gap < kSmallestBlock) gap += alignment;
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
  const size_t new_size = BlockSize(size);
  Block* next = block->After(old_size);
  const size_t whole = old_size + (next->Is(Block::kFree) ? next->size() : 0);
  if (new_size <= whole) {
    if (whole != old_size) RemoveFree(next);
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
    size += next->size();
    RemoveFree(next);
  }
  if (block->Is(Block::kAfterFree)) {
    Block* before = block->before;
    if (!Contains(before) || before->After(before->size()) != block) StopDamaged(block);
    RemoveFree(before);
    size += before->size();
    block->record = 0;  // shows when the block is freed again
    block = before;
  }
  AddFree(block, size);
}

size_t MemorySpace::UsableSize(const void* memory) { return Block::Of(memory)->size() - kRecord; }

size_t MemorySpace::size() const { return size_; }
size_t MemorySpace::used() const { return used_; }

bool MemorySpace::Contains(const Block* block) const {
  return reinterpret_cast<uintptr_t>(block) - reinterpret_cast<uintptr_t>(first_) < size_;
}

MemorySpace::Block* MemorySpace::BlockInUse(const void* memory) const {
  Block* block = Block::Of(memory);
  if (!Contains(block) || block->Is(Block::kFree)) StopDamaged(block);
  return block;
}

// The first free block of that class may be large enough; in any class above, all are.
MemorySpace::Block* MemorySpace::FindFree(size_t size) const {
  if (size > size_) return nullptr;
  size_t size_class = ClassOf(size);
  Block* first = lists_[size_class];
  if (first != nullptr && first->size() >= size) return first;

  ++size_class;
  size_t word = size_class / 64;
  uint64_t classes = filled_[word] & (~uint64_t{0} << size_class % 64);
  while (classes == 0) {
    if (++word == std::size(filled_)) return nullptr;
    classes = filled_[word];
  }
  return lists_[word * 64 + std::countr_zero(classes)];
}

// Makes a free block of `size` bytes at `block`. Its neighbours are in use.
void MemorySpace::AddFree(Block* block, size_t size) {
  block->Set(size, Block::kFree);
  Block* after = block->After(size);
  after->before = block;
  after->Set(after->size(), Block::kAfterFree);

  const size_t size_class = ClassOf(size);
  block->link = &lists_[size_class];
  block->next = *block->link;
  if (block->next != nullptr) block->next->link = &block->next;
  *block->link = block;
  filled_[size_class / 64] |= uint64_t{1} << size_class % 64;
  ASAN_POISON_MEMORY_REGION(&block->record, size);
}

void MemorySpace::RemoveFree(Block* block) {
  Block* next = block->next;
  if (*block->link != block || (next != nullptr && next->link != &block->next)) StopDamaged(block);
  *block->link = next;
  if (next != nullptr) next->link = block->link;
  const size_t size_class = ClassOf(block->size());
  if (lists_[size_class] == nullptr) filled_[size_class / 64] &= ~(uint64_t{1} << size_class % 64);
}

// Hands out `size` of the `whole` bytes at `block`, which is in no list. The rest becomes a free
// block if it is large enough for one; what follows `whole` is in use.
void* MemorySpace::Use(Block* block, size_t whole, size_t size) {
  if (whole - size < kSmallestBlock) size = whole;
  block->Set(size, block->Is(Block::kAfterFree) ? Block::kAfterFree : Block::kInUse);
  Block* after = block->After(size);
  if (size == whole) {
    after->Set(after->size(), Block::kInUse);
  } else {
    AddFree(after, whole - size);
  }
  used_ += size;
  ASAN_UNPOISON_MEMORY_REGION(block->memory(), size - kRecord);
  return block->memory();
}

}  // namespace platform

#if defined(__clang__)
#pragma clang attribute pop
#endif
