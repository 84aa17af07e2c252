#include "support/eventually.h"

#include <algorithm>
#include <thread>

#include "platform/net/socket_table.h"
#include "platform/wait.h"

using namespace std::chrono_literals;
using std::chrono::nanoseconds;

bool Eventually(const std::function<bool()>& condition) {
  const auto deadline = std::chrono::steady_clock::now() + 30s;
  for (nanoseconds pause = 20us; !condition(); pause = std::min<nanoseconds>(2 * pause, 2ms)) {
    if (std::chrono::steady_clock::now() > deadline) return false;
    std::this_thread::sleep_for(pause);
  }
  return true;
}

bool PassTimeUntil(nanoseconds step, const std::function<bool()>& condition) {
  return Eventually([&] {
    if (condition()) return true;
    platform::PassTime(step);
    return false;
  });
}

bool AwaitTimedWait(nanoseconds least, nanoseconds most) {
  return Eventually([&] {
    return std::ranges::any_of(platform::PendingDeadlines(), [&](platform::Deadline deadline) {
      const nanoseconds left = deadline - platform::Now();
      return left >= least && left <= most;
    });
  });
}

bool AwaitSocketWait(int32_t id, size_t calls) {
  return Eventually([=] {
    platform::SocketTable& table = platform::SocketTable::Get();
    const base::Lock hold(table.lock);
    const platform::Socket* const socket = table.Find(id);
    return socket != nullptr && socket->waiters.size() >= calls;
  });
}
