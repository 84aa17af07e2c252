#include "yn/ynext/memory/allocator.h"

#include <cstring>
#include <new>

char* _kroYnAllocatorStrdupImpl(const KroYnAllocator* allocator, const char* text) {
  return _kroYnAllocatorStrndupImpl(allocator, text, strlen(text));
}

char* _kroYnAllocatorStrndupImpl(const KroYnAllocator* allocator, const char* text, size_t max) {
  const size_t length = strnlen(text, max);
  auto* copy = static_cast<char*>(allocator->Allocate(length + 1));
  if (copy == nullptr) return nullptr;
  memcpy(copy, text, length);
  copy[length] = '\0';
  return copy;
}

namespace kro::yn {

void* AllocatorResource::do_allocate(size_t size, size_t alignment) {
  void* block = alignment <= alignof(std::max_align_t) ? allocator_->Allocate(size) : nullptr;
  if (block == nullptr) throw std::bad_alloc();
  return block;
}

void AllocatorResource::do_deallocate(void* block, size_t, size_t) { allocator_->Free(block); }

bool AllocatorResource::do_is_equal(const memory_resource& other) const noexcept {
  return this == &other;
}

}  // namespace kro::yn
