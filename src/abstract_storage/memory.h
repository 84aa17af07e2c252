// Items and their texts live in the memory that the storage manager was given.
#pragma once

#include <cstddef>
#include <cstdint>
#include <limits>
#include <new>
#include <string>
#include <string_view>

#include "abstract_storage/storage_error.h"
#include "common_lib/json/no_memory.h"

namespace AbstractStorage {

class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  // A block aligned to 16 bytes, or null.
  virtual void* allocate(uint32_t size, void* user) = 0;
  virtual void deallocate(void* block, void* user) = 0;
};

// Null, and a line in the log, when the memory is full.
void* AbsMalloc(uint32_t size);
void AbsFree(void* block);

// The same, as the standard containers want it: throws std::bad_alloc.
template <typename T>
class StlAlloc {
 public:
  using value_type = T;

  StlAlloc() = default;
  template <typename U>
  StlAlloc(const StlAlloc<U>&) {}

  T* allocate(size_t count) {
    constexpr size_t kMost = std::numeric_limits<uint32_t>::max() / sizeof(T);
    void* block = count <= kMost ? AbsMalloc(static_cast<uint32_t>(count * sizeof(T))) : nullptr;
    return block != nullptr ? static_cast<T*>(block) : throw std::bad_alloc();
  }
  void deallocate(T* block, size_t) { AbsFree(block); }

  friend bool operator==(const StlAlloc&, const StlAlloc&) { return true; }
};

using String = std::basic_string<char, std::char_traits<char>, StlAlloc<char>>;

String Join(const auto&... texts) {
  String joined;
  joined.reserve((std::string_view(texts).size() + ...));
  (joined.append(std::string_view(texts)), ...);
  return joined;
}

// The frame of every public operation that needs memory, here or of the JSON library.
int32_t OrNoMemory(auto&& work) { return kro::Json::OrNoMemory(kNoMemory, work); }

}  // namespace AbstractStorage
