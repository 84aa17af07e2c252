// Turns the exceptions of a full heap into a result code, for functions that build JSON values.
#pragma once

#include <cstdint>

#include "common_lib/frame/no_memory.h"

namespace kro::Json {

// Returns what `work()` returns, or the code `no_memory` if it throws the int -1, as JSON values do
// when their heap is full, or std::bad_alloc, as everything else does.
int32_t OrNoMemory(int32_t no_memory, auto&& work) {
  try {
    return frame::OrNoMemory(no_memory, work);
  } catch (int) {
    return no_memory;
  }
}

}  // namespace kro::Json
