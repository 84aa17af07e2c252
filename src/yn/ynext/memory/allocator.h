// Allocator records, through which everything in the online platform library gets its memory.
// Objects keep a pointer to their record, so it has to stay at its address until everything that
// was allocated through it is freed.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <memory_resource>

// The three functions of an allocator, and the argument that each of them gets. Blocks are aligned
// to 16 bytes. A function returns null if there is no memory. A block that couldn't grow is
// unchanged.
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

// An allocator record together with the result code that calls return if it has no memory.
struct KroYnAllocatorEx : KroYnAllocator {
  int32_t no_memory_error;
};

// Returns a copy of `text`, or null if there is no memory.
char* _kroYnAllocatorStrdupImpl(const KroYnAllocator* allocator, const char* text);
// Returns a copy of the first `max` characters of `text`, or null if there is no memory.
char* _kroYnAllocatorStrndupImpl(const KroYnAllocator* allocator, const char* text, size_t max);
inline constexpr auto _kroYnAllocatorExStrdupImpl = _kroYnAllocatorStrdupImpl;
inline constexpr auto _kroYnAllocatorExStrndupImpl = _kroYnAllocatorStrndupImpl;
inline KroYnAllocator* _kroYnAllocatorExConvertAllocator(KroYnAllocatorEx* allocator) {
  return allocator;
}

namespace kro::yn {

// Lets the standard containers and std::allocate_shared use an allocator record:
//
//   AllocatorResource resource(allocator);
//   std::pmr::vector<int> numbers(&resource);
//
// The resource has to outlive whatever uses it. It throws std::bad_alloc if the record has no
// memory; common_lib/frame/no_memory.h turns that into a result code.
class AllocatorResource final : public std::pmr::memory_resource {
 public:
  explicit constexpr AllocatorResource(const KroYnAllocator* allocator) : allocator_(allocator) {}

 private:
  void* do_allocate(size_t size, size_t alignment) override;
  void do_deallocate(void* block, size_t size, size_t alignment) override;
  bool do_is_equal(const memory_resource& other) const noexcept override;

  const KroYnAllocator* allocator_;
};

// Frees a block through the record that it came from.
struct FreeThrough {
  const KroYnAllocator* allocator = nullptr;
  void operator()(void* block) const { allocator->Free(block); }
};
// A block of characters that frees itself.
using Buffer = std::unique_ptr<char[], FreeThrough>;

// Returns an empty Buffer if there is no memory.
inline Buffer AllocateBuffer(const KroYnAllocator* allocator, size_t size) {
  return Buffer(static_cast<char*>(allocator->Allocate(size)), {allocator});
}

}  // namespace kro::yn
