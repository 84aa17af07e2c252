// For work that builds JSON values, which throw in a way of their own when their heap is full.
#pragma once

#include <cstdint>

#include "common_lib/frame/no_memory.h"

namespace kro::Json {

// The result of `work`, or `no_memory` when this heap or any other is full.
int32_t OrNoMemory(int32_t no_memory, auto&& work) {
  try {
    return frame::OrNoMemory(no_memory, work);
  } catch (int) {
    return no_memory;
  }
}

}  // namespace kro::Json
