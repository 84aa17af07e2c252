// The memory of the XML parser core (zHro). All of it comes from one allocator, which can be
// replaced at any time. Every block remembers the allocator that it came from and is given back to
// that one.
//
// The functions may be called from any thread. If several threads use them, the allocator must
// allow several calls at the same time.
#pragma once

#include <cstddef>
#include <cstdint>
#include <new>

#include "common_lib/xml/core/result.h"

namespace kro::zHro {

class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  // Returns null if there is no memory.
  virtual void* Malloc(size_t size, void* userData) = 0;
  virtual void Free(void* memory, void* userData) = 0;
};

// Sets the allocator for all blocks that are taken from now on. Null means the standard heap. When
// the function returns, the previous allocator isn't asked for memory any more, but it must exist
// until its last block has been given back. An allocator must not use XML itself.
int32_t SetAllocator(MemAllocator* allocator, void* userData);

// Each Initializer and each raw parser (sax/raw_parser.h) calls this when it is initialised. The
// first one of them finds out here whether the allocator has any memory. Returns 0, or a negative
// code if it has none.
int32_t IncrementInstanceCount();
// Undoes a successful IncrementInstanceCount.
void DecrementInstanceCount();

}  // namespace kro::zHro

// Returns null if there is no memory.
void* zHroMemAlloc(size_t size);
// Gives a block back to the allocator that it came from. Does nothing for null.
void zHroMemFree(void* memory);

namespace zhro {

// The base class of all objects that the core creates with `new`. It lets `new (std::nothrow) T`
// take its memory from zHroMemAlloc and return null if there is none, and lets `delete` give it
// back.
struct CoreObject {
  static void* operator new(size_t size, const std::nothrow_t&) noexcept {
    return zHroMemAlloc(size);
  }
  static void operator delete(void* memory) noexcept { zHroMemFree(memory); }
  static void operator delete(void* memory, const std::nothrow_t&) noexcept { zHroMemFree(memory); }
};

}  // namespace zhro
