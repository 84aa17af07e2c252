// Where the JSON library takes its memory from: one allocator for the whole process, which an
// Initializer installs. The library has no lock; the allocator brings its own.
//
// When the allocator has nothing left, whatever asked for memory throws the int -1. Parsing and
// serialising catch it and return kOutOfMemory; setting and copying values pass it on.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>

#include "base/allocator.h"

namespace kro::Json {

class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  // A block aligned to 16 bytes, or null.
  virtual void* allocate(uint32_t size, void* user_data) = 0;
  virtual void deallocate(void* block, void* user_data) = 0;
};

struct InitParameter {
  MemAllocator* allocator = nullptr;
  void* user_data = nullptr;      // handed to the allocator with each call
  uint32_t file_buffer_size = 0;  // 0: no parsing from files
};

// The parameter of the Initializer in charge; null while the library is not initialised.
extern const InitParameter* s_initparam;

// Makes the library usable from initialize to terminate or its own end. No other thread may use the
// library during either, and no value may outlive it.
class Initializer {
 public:
  Initializer() = default;
  ~Initializer() { terminate(); }
  Initializer(const Initializer&) = delete;
  Initializer& operator=(const Initializer&) = delete;

  // kAlreadyInitialized while any Initializer is in charge.
  int32_t initialize(const InitParameter* parameter);
  // kNotInitialized unless this one is in charge.
  int32_t terminate();

 private:
  InitParameter parameter_;
};

// Null while the library is not initialised. Throws the int -1 when the allocator has nothing left.
void* Malloc(uint32_t size);
// Throws the int -1 while the library is not initialised.
void Free(void* block);

// For the standard containers. They never see a null: `malloc` throws the int -1 instead.
struct Heap {
  static void* malloc(size_t size) {
    void* block = size <= UINT32_MAX ? Malloc(static_cast<uint32_t>(size)) : nullptr;
    return block != nullptr ? block : throw -1;
  }
  static void free(void* block) { Free(block); }
};
template <typename T>
using StlAlloc = base::Allocator<T, Heap>;

// An object in the library's memory, and its one owner.
struct Delete {
  template <typename T>
  void operator()(T* object) const {
    std::destroy_at(object);
    Free(object);
  }
};
template <typename T>
using Owned = std::unique_ptr<T, Delete>;

template <typename T>
Owned<T> New() {
  static_assert(std::is_nothrow_default_constructible_v<T>);
  return Owned<T>(std::construct_at(StlAlloc<T>().allocate(1)));
}

}  // namespace kro::Json
