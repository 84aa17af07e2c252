// Turns the exception of a full heap into a result code. When a heap is full, standard containers
// and smart pointers throw std::bad_alloc, but the callers of our libraries expect result codes.
#pragma once

#include <cstdint>
#include <new>

namespace frame {

// Returns what `work()` returns, or the code `no_memory` if it throws std::bad_alloc. The public
// functions of a library use it, and so does the outermost function of each of its threads, because
// no exception may leave them.
int32_t OrNoMemory(int32_t no_memory, auto&& work) {
  try {
    return work();
  } catch (const std::bad_alloc&) {
    return no_memory;
  }
}

}  // namespace frame
