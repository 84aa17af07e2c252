// Interfaces for reading and writing bytes. A handle can cancel their calls, which return 0 or a
// failure.
#pragma once

#include <cstdint>

#include "yn/ynext/handle/handle.h"
#include "yn/ynext/memory/object.h"

namespace kro::yn {

class StreamReader : public Object {
 public:
  // Reads up to `size` bytes, and stores their number in `read`. It is 0 only at the end of the
  // data.
  virtual int32_t Read(Handle* handle, void* buffer, uint32_t size, uint32_t* read) = 0;
};

class StreamWriter : public Object {
 public:
  virtual int32_t Write(Handle* handle, const void* data, uint32_t size, uint32_t* written) = 0;
};

}  // namespace kro::yn
