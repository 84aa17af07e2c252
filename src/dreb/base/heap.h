// The transfer engine's heap, and the objects and containers that are allocated on it.
//
// If it is full, `new` returns null for an OruHeapObj, and containers and strings throw
// std::bad_alloc. The engine's public functions and the top level of its threads catch that
// (frame::OrNoMemory). Nothing on the heap may outlive `term`, so no container is static.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <list>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/allocator.h"

namespace oru {

// All calls are safe from any thread between `init` and `term`. Before and after, every allocation
// fails. An allocation that fails returns null.
class OruHeap {
 public:
  // Returns kNoHeap if the process can't get a block of that size, and kAlreadyInitialized if there
  // already is a heap.
  static int32_t init(uint32_t size, const char* name);
  static int32_t term();

  static uint32_t getSize();
  static uint32_t getFreeSize();

  static void* malloc(size_t size);
  static void* memalign(uint32_t alignment, size_t size);
  static void* realloc(void* block, size_t size);
  static void* calloc(uint32_t count, uint32_t size);
  static void free(void* block);
};

// The base of objects that `new` puts on the engine's heap.
class OruHeapObj {
 public:
  static void* operator new(size_t size) noexcept { return OruHeap::malloc(size); }
  static void operator delete(void* object) { OruHeap::free(object); }
};

template <typename T>
using oruallocator = base::Allocator<T, OruHeap>;

using orustring = std::basic_string<char, std::char_traits<char>, oruallocator<char>>;
template <typename T>
using oruvector = std::vector<T, oruallocator<T>>;
template <typename T>
using orulist = std::list<T, oruallocator<T>>;
template <typename T>
using oruset = std::set<T, std::less<>, oruallocator<T>>;
template <typename Key, typename T>
using orumap = std::map<Key, T, std::less<>, oruallocator<std::pair<const Key, T>>>;

// Makes an object with a std::shared_ptr to it, both on the engine's heap. Throws std::bad_alloc if
// that is full.
template <typename T, typename... Arguments>
std::shared_ptr<T> MakeShared(Arguments&&... arguments) {
  return std::allocate_shared<T>(oruallocator<T>(), std::forward<Arguments>(arguments)...);
}

}  // namespace oru
