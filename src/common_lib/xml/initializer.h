// The XML library's instance: it names the allocator that documents, parsers and lists live on.
#pragma once

#include <cstddef>
#include <cstdint>

namespace kro::Xml {

// Implemented by the library's user. Serves several threads when they use the library.
class MemAllocator {
 public:
  virtual ~MemAllocator() = default;
  virtual void* allocate(size_t size, void* userData) = 0;  // null when there is no room
  virtual void deallocate(void* memory, void* userData) = 0;
};

struct InitParameter {
  MemAllocator* allocator = nullptr;
  void* userData = nullptr;  // handed to the allocator with every call
  uintptr_t reserved[4] = {};
};

class MemAllocatorAdapter;

// One at a time is initialised in the whole process. Start and end it while no other thread uses
// the library.
//
// What is still alive at the end keeps its memory and gives it back to the allocator that it came
// from, so the allocator must outlive that too.
class Initializer {
 public:
  Initializer() = default;
  ~Initializer() { terminate(); }
  Initializer(const Initializer&) = delete;
  Initializer& operator=(const Initializer&) = delete;

  // Copies `param`. kAlreadyInitialized, a positive value, while this or another one is
  // initialised; this one is then as unusable as before. Any other result of 0 or more is success.
  int32_t initialize(const InitParameter* param);
  int32_t terminate();

  bool isInitialized() const { return adapter_ != nullptr; }

 private:
  void Release();

  MemAllocatorAdapter* adapter_ = nullptr;
};

}  // namespace kro::Xml
