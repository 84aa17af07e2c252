// Starts the XML library and says where it takes its memory from.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kro::Xml {

// The caller of the library implements this. If several threads use the library, they call it at
// the same time.
class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  // Returns null if there is no memory.
  virtual void* allocate(size_t size, void* userData) = 0;
  virtual void deallocate(void* memory, void* userData) = 0;
};

struct InitParameter {
  MemAllocator* allocator = nullptr;
  void* userData = nullptr;  // passed to the allocator in each call
  uintptr_t reserved[4] = {};
};

class MemAllocatorAdapter;

// Documents and parsers can be made while one of these objects is initialised. There can be only
// one at a time in the whole process. No other thread may use the library while it is initialised
// or terminated.
//
// A document or parser that still exists when the Initializer is terminated stays usable, and gives
// its memory back to the same allocator. The allocator must therefore exist until the last of them
// is gone.
class Initializer {
 public:
  Initializer() = default;
  ~Initializer() { terminate(); }
  Initializer(const Initializer&) = delete;
  Initializer& operator=(const Initializer&) = delete;

  // Returns 0 if it succeeds. Returns kAlreadyInitialized, which is positive, if this or another
  // Initializer is already initialised; in that case the call does nothing. `param` is copied.
  int32_t initialize(const InitParameter* param);
  int32_t terminate();

  bool isInitialized() const { return adapter_ != nullptr; }

 private:
  void Release();

  MemAllocatorAdapter* adapter_ = nullptr;
};

}  // namespace kro::Xml
