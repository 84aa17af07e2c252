// For calls that Linux may refuse for a moment because it lacks memory, and whose failure would
// last because nobody makes them again.
#pragma once

#include <chrono>
#include <cstdint>
#include <thread>

namespace platform {

// Makes a call, and makes it again while `may_pass` says of its result that the reason may pass: up
// to five times in all, ten milliseconds apart. Returns the last result.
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
