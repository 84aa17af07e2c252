// Containers and smart pointers throw when their heap is full; a library's callers get a code.
#pragma once

#include <cstdint>
#include <new>

namespace frame {

// The result of `work`, or `no_memory`. For a library's public calls and the top of its threads.
int32_t OrNoMemory(int32_t no_memory, auto&& work) {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return no_memory;
  }
}

}  // namespace frame
