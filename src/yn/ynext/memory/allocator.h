// Allocator records: the way by which everything in the online platform library gets its memory.
// A record is referred to by its address, and outlives all that was allocated through it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <memory_resource>

// Blocks are aligned to 16 bytes. Null is failure; a block that could not grow stays as it was.
struct KroYnAllocator {
  void* (*malloc)(size_t size, void* argument);
  void* (*realloc)(void* block, size_t size, void* argument);
  void (*free)(void* block, void* argument);
  void* argument;

  void* Allocate(size_t size) const { return malloc(size, argument); }
  void* Reallocate(void* block, size_t size) const { return realloc(block, size, argument); }
  void Free(void* block) const {
    if (block != nullptr) free(block, argument);
  }
};

struct KroYnAllocatorEx : KroYnAllocator {
  int32_t no_memory_error;  // what the record's owner answers when an allocation fails
};

// A terminated copy, of at most `max` characters; null without memory.
char* _kroYnAllocatorStrdupImpl(const KroYnAllocator* allocator, const char* text);
char* _kroYnAllocatorStrndupImpl(const KroYnAllocator* allocator, const char* text, size_t max);
inline constexpr auto _kroYnAllocatorExStrdupImpl = _kroYnAllocatorStrdupImpl;
inline constexpr auto _kroYnAllocatorExStrndupImpl = _kroYnAllocatorStrndupImpl;
inline KroYnAllocator* _kroYnAllocatorExConvertAllocator(KroYnAllocatorEx* allocator) {
  return allocator;
}

namespace kro::yn {

// A record as the standard containers and std::allocate_shared want it:
//
//   AllocatorResource resource(allocator);
//   std::pmr::vector<int> numbers(&resource);
//
// Throws std::bad_alloc when the record fails (see common_lib/frame/no_memory.h). Outlives what
// uses it.
class AllocatorResource final : public std::pmr::memory_resource {
 public:
  explicit constexpr AllocatorResource(const KroYnAllocator* allocator) : allocator_(allocator) {}

 private:
  void* do_allocate(size_t size, size_t alignment) override;
  void do_deallocate(void* block, size_t size, size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override;

  const KroYnAllocator* allocator_;
};

// Owns a block of characters that came from a record.
struct FreeThrough {
  const KroYnAllocator* allocator = nullptr;
  void operator()(void* block) const { allocator->Free(block); }
};
using Buffer = std::unique_ptr<char[], FreeThrough>;

// Empty without memory.
inline Buffer AllocateBuffer(const KroYnAllocator* allocator, size_t size) {
  return Buffer(static_cast<char*>(allocator->Allocate(size)), {allocator});
}

}  // namespace kro::yn
