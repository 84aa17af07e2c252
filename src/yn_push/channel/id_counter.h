// Hands out ids, which are never 0. They count up from 1, and the smallest negative number follows
// the largest positive one. Any thread may call Next.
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
