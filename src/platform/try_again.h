// Repeats calls that Linux may refuse for a moment because it lacks memory. Use it for calls that
// nobody would repeat later.
#pragma once

#include <chrono>
#include <cstdint>
#include <thread>

namespace platform {

// Makes a call, and repeats it while `may_pass(result)` is true, which means that the reason for
// the failure may go away. Makes the call up to five times in all, ten milliseconds apart. Returns
// the last result.
template <typename Call, typename MayPass>
int32_t TryAgain(Call call, MayPass may_pass) {
  int32_t result = call();
  for (int calls_left = 4; may_pass(result) && calls_left > 0; --calls_left) {
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    result = call();
  }
  return result;
}

}  // namespace platform
