// What every heap of the framework can be asked.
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
