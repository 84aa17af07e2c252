// Ids that are never 0: from 1 up, and round through the negative numbers. Safe from any thread.
#pragma once

#include <atomic>
#include <cstdint>

namespace kro::yn::push {

struct IdCounter {
  int32_t Next() {
    const int32_t id = ++last;
    return id != 0 ? id : Next();
  }

  std::atomic<int32_t> last = 0;
};

}  // namespace kro::yn::push
