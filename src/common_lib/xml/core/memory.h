// The one source of memory of the XML parser core: a replaceable allocator for the whole process.
//
// Every block remembers the allocator that it came from and goes back there, whatever has been
// installed since. Allocation is as safe from several threads as the allocator; installing one and
// counting instances are safe from any thread.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>

#include "common_lib/xml/core/result.h"

namespace kro::zHro {

class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  virtual void* Malloc(size_t size, void* userData) = 0;  // null when there is no room
  virtual void Free(void* memory, void* userData) = 0;
};

// Null selects the standard heap. The allocator object must live until its last block is freed; on
// return, the one before it is asked for no more memory. An allocator must not use XML itself.
int32_t SetAllocator(MemAllocator* allocator, void* userData);

// Every library instance counts itself, first thing, and takes itself back as the last. A negative
// result means that it was not counted.
int32_t IncrementInstanceCount();
void DecrementInstanceCount();

}  // namespace kro::zHro

void* zHroMemAlloc(size_t size);  // null when there is no room
void zHroMemFree(void* memory);

namespace zhro {

// Base of every object that the core allocates: `new (std::nothrow) T` takes its memory from the
// core and gives null when there is none; `delete` and std::unique_ptr give it back.
struct CoreObject {
  static void* operator new(size_t size, const std::nothrow_t&) noexcept {
    return zHroMemAlloc(size);
  }
  static void operator delete(void* memory) noexcept { zHroMemFree(memory); }
  static void operator delete(void* memory, const std::nothrow_t&) noexcept { zHroMemFree(memory); }
};

}  // namespace zhro
