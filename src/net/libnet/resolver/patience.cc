#include "net/libnet/resolver/patience.h"

#include <algorithm>

namespace net::dns {

std::optional<Patience> Patience::Of(int32_t timeout, int32_t retries) {
  constexpr int32_t kShortestAsked = 1'000'000;
  constexpr int32_t kShortestUsed = 2'000'000;
  constexpr int32_t kDefaultRetries = 4;
  if (timeout == 0) timeout = kShortestAsked;
  if (timeout < kShortestAsked || retries < 0) return std::nullopt;
  if (retries == 0) retries = kDefaultRetries;
  if (timeout >= kShortestUsed) return Patience{timeout, retries};
  // The first round would be shorter than that, so it is left out.
  return Patience{kShortestUsed, std::max(retries - 1, 1)};
}

int32_t Patience::Timeout(int64_t round, int32_t servers) const {
  if (round == 0) return first_timeout;
  const int64_t doubled = int64_t{first_timeout} << std::min<int64_t>(round, 31);
  return static_cast<int32_t>(std::min<int64_t>(doubled / servers, INT32_MAX));
}

}  // namespace net::dns
