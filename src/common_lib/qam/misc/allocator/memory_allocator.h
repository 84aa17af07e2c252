// The interface of the framework's heaps. (The framework's name is qam: its heaps, threads, jobs
// and files are in common_lib/qam.) HeapAllocator is the only heap here.
#pragma once

#include <cstdint>

namespace qam::memory {

class MemoryAllocator {
 public:
  virtual int32_t GetType() = 0;
  virtual const char* GetName() = 0;
  virtual void GetRange(void** base, uint32_t* size) = 0;
  virtual uint32_t GetFreeSize() = 0;
  virtual ~MemoryAllocator() = default;
};

}  // namespace qam::memory
