// The engine's one heap, and the objects and containers that live on it.
//
// When it is full, `new` of an OruHeapObj gives null, and containers and strings throw
// std::bad_alloc. That is caught at the engine's public calls and at the top of its threads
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

// Between `init` and `term` all is safe from any thread; outside, every allocation fails.
class OruHeap {
 public:
  // kNoHeap when the process has no such block; kAlreadyInitialized.
  static int32_t init(uint32_t size, const char* name);
  static int32_t term();

  static uint32_t getSize();
  static uint32_t getFreeSize();

  // Null when there is no room. No block is larger than getSize().
  static void* malloc(size_t size);
  static void* memalign(uint32_t alignment, size_t size);
  static void* realloc(void* block, size_t size);
  static void* calloc(uint32_t count, uint32_t size);
  static void free(void* block);
};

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

// std::make_shared on the engine's heap. Throws like a container.
template <typename T, typename... Arguments>
std::shared_ptr<T> MakeShared(Arguments&&... arguments) {
  return std::allocate_shared<T>(oruallocator<T>(), std::forward<Arguments>(arguments)...);
}

}  // namespace oru
