// The common part of all functions that write a text into the caller's buffer, or only measure it.
#pragma once

#include <cstdint>
#include <span>

#include "base/byte_writer.h"

namespace kro::yn {

// Calls `write(base::ByteWriter&)` to write a text into `buffer`, and appends a NUL. If `buffer` is
// null, it only measures. `needed`, which may be null, gets the text's length including the NUL.
// Returns 0, or `no_room` if the buffer is too small.
int32_t WriteTerminated(char* buffer, uint32_t size, uint32_t* needed, int32_t no_room,
                        auto write) {
  base::ByteWriter out{std::span(buffer, buffer != nullptr ? size : 0)};
  write(out);
  out.Zeros(1);
  if (needed != nullptr) *needed = out.size();
  return buffer == nullptr || out.ok() ? 0 : no_room;
}

}  // namespace kro::yn
