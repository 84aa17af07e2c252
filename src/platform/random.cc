#include "platform/random.h"

#include <sys/random.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>

namespace platform {

void FillRandom(std::span<uint8_t> bytes) {
  while (!bytes.empty()) {
    const ssize_t got = getrandom(bytes.data(), bytes.size(), 0);
    if (got < 0 && errno != EINTR) abort();  // no kernel this runs on lacks it
    bytes = bytes.subspan(std::max<ssize_t>(got, 0));
  }
}

}  // namespace platform
