// Gives out ids that are never 0. They count up from 1; after the largest number they go on with
// the smallest negative one. Any thread may ask.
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
