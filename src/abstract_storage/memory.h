// The memory of all items and their texts. It comes from the allocator that the storage manager was
// given.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

#include "abstract_storage/storage_error.h"
#include "base/allocator.h"
#include "common_lib/json/no_memory.h"

namespace AbstractStorage {

class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  // Returns a block that is aligned to 16 bytes, or null.
  virtual void* allocate(uint32_t size, void* user) = 0;
  virtual void deallocate(void* block, void* user) = 0;
};

// Returns null, and logs a line, when there is no memory.
void* AbsMalloc(uint32_t size);
void AbsFree(void* block);

// Lets base::Allocator use this memory.
struct Heap {
  static void* malloc(size_t size) {
    return size <= UINT32_MAX ? AbsMalloc(static_cast<uint32_t>(size)) : nullptr;
  }
  static void free(void* block) { AbsFree(block); }
};
template <typename T>
using StlAlloc = base::Allocator<T, Heap>;

using String = std::basic_string<char, std::char_traits<char>, StlAlloc<char>>;

// Returns the texts joined into one.
String Join(const auto&... texts) {
  String joined;
  joined.reserve((std::string_view(texts).size() + ...));
  (joined.append(std::string_view(texts)), ...);
  return joined;
}

// Returns the result of `work`, or kNoMemory if it has thrown because this memory or the JSON
// library's is full. Every public operation that needs memory passes its work to this function.
int32_t OrNoMemory(auto&& work) { return kro::Json::OrNoMemory(kNoMemory, work); }

}  // namespace AbstractStorage
