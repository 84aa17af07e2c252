// The memory of the JSON library. All values of the process take it from one allocator, which an
// Initializer installs. In this process, jsonInit does that (json_manager.h).
//
// When the allocator has no memory left, the library throws the int -1 (not std::bad_alloc).
// Parsing and serialising catch it and return kOutOfMemory. Everything else that builds or changes
// a value lets it through to the caller; OrNoMemory in no_memory.h turns it into a result code.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>

#include "base/allocator.h"

namespace kro::Json {

// If several threads work with JSON values, they call the allocator at the same time: the library
// has no lock.
class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  // Returns a block that is aligned to 16 bytes, or null if there is no memory.
  virtual void* allocate(uint32_t size, void* user_data) = 0;
  virtual void deallocate(void* block, void* user_data) = 0;
};

struct InitParameter {
  MemAllocator* allocator = nullptr;
  void* user_data = nullptr;      // passed to the allocator in each call
  uint32_t file_buffer_size = 0;  // if this is 0, Parser can't read files
};

// What the library was initialised with, or null if it isn't initialised.
extern const InitParameter* s_initparam;

// Makes the library usable until `terminate` is called or this object is destroyed. No value may
// exist longer than that, and no other thread may use the library while it is initialised or
// terminated.
class Initializer {
 public:
  Initializer() = default;
  ~Initializer() { terminate(); }
  Initializer(const Initializer&) = delete;
  Initializer& operator=(const Initializer&) = delete;

  // Returns 0, or kAlreadyInitialized if the library is already initialised, even by another
  // Initializer.
  int32_t initialize(const InitParameter* parameter);
  // Returns 0, or kNotInitialized if this object hasn't initialised the library.
  int32_t terminate();

 private:
  InitParameter parameter_;
};

// Takes a block from the allocator. Returns null if the library isn't initialised. Throws the int
// -1 if the allocator has no memory left.
void* Malloc(uint32_t size);
// Gives a block back to the allocator. Throws the int -1 if the library isn't initialised.
void Free(void* block);

// The library's memory for base::Allocator. Unlike Malloc, `malloc` never returns null, which
// containers couldn't handle: it throws the int -1.
struct Heap {
  static void* malloc(size_t size) {
    void* block = size <= UINT32_MAX ? Malloc(static_cast<uint32_t>(size)) : nullptr;
    return block != nullptr ? block : throw -1;
  }
  static void free(void* block) { Free(block); }
};
// Lets standard containers take their memory from the library.
template <typename T>
using StlAlloc = base::Allocator<T, Heap>;

// Destroys an object that New has made. Owned uses it.
struct Delete {
  template <typename T>
  void operator()(T* object) const {
    std::destroy_at(object);
    Free(object);
  }
};
// The owner of an object in the library's memory.
template <typename T>
using Owned = std::unique_ptr<T, Delete>;

// Makes an object in the library's memory.
template <typename T>
Owned<T> New() {
  static_assert(std::is_nothrow_default_constructible_v<T>);
  return Owned<T>(std::construct_at(StlAlloc<T>().allocate(1)));
}

}  // namespace kro::Json
