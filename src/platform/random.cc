/*
 * Draws bytes from the kernel and builds whole numbers and stretched pauses on them.
 */
#include "platform/random.h"

#include <sys/random.h>

#include <algorithm>
#include <array>
#include <bit>
#include <cerrno>
#include <cstdlib>

namespace platform {

void FillRandom(std::span<uint8_t> bytes) {
  while (!bytes.empty()) {
    // This may give fewer bytes than asked for, so the loop goes on with the rest.
    const ssize_t got = getrandom(bytes.data(), bytes.size(), 0);
    if (got < 0 && errno != EINTR) abort();  // every kernel that this runs on has this call
    bytes = bytes.subspan(std::max<ssize_t>(got, 0));
  }
}

uint32_t RandomNumber() {
  std::array<uint8_t, sizeof(uint32_t)> bytes;
  FillRandom(bytes);
  return std::bit_cast<uint32_t>(bytes);
}

std::chrono::milliseconds Spread(std::chrono::milliseconds pause) {
  // A pause of 1000 ms gets 0 to 500 ms more; the + 1 avoids a division by 0 for pauses below 2
  // ms.
  return pause + std::chrono::milliseconds(RandomNumber() % (pause.count() / 2 + 1));
}

}  // namespace platform
