// The frame of the calls that write a text into their caller's buffer, or measure it.
#pragma once

#include <cstdint>
#include <span>

#include "base/byte_writer.h"

namespace kro::yn {

// Puts what `write(base::ByteWriter&)` does, and a NUL. A null `buffer` only measures. `needed`,
// which may be null, counts the NUL. Returns 0 or `no_room`.
int32_t WriteTerminated(char* buffer, uint32_t size, uint32_t* needed, int32_t no_room,
                        auto write) {
  base::ByteWriter out{std::span(buffer, buffer != nullptr ? size : 0)};
  write(out);
  out.Zeros(1);
  if (needed != nullptr) *needed = out.size();
  return buffer == nullptr || out.ok() ? 0 : no_room;
}

}  // namespace kro::yn
