/*
 * Keeps the open sockets by id and lets one thread end another's wait. Wait enters a Waiter on its
 * own stack under the table's lock, polls the socket and its thread's wake descriptor without the
 * lock, then takes the lock again to leave. Close and Abort put a result into each Waiter and
 * write to its wake descriptor. Close also needs all waiters gone before it gives the number back
 * to Linux.
 */
#include "platform/net/socket_table.h"

#include <poll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <climits>
#include <utility>

#include "base/no_destructor.h"
#include "platform/errors.h"
#include "platform/net/wait_limit.h"

namespace platform {
namespace {

// Returns the descriptor that ends a wait of the calling thread. One for each thread is enough,
// since it waits for one socket at a time. Returns -1 if there is none now; the next call tries
// again.
int ThreadWake() {
  thread_local base::Descriptor wake;
  if (!wake) wake = base::Descriptor(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
  return wake.get();
}

// Returns false if the time is up before the socket or the wake descriptor is ready.
bool PollUntil(std::chrono::steady_clock::time_point deadline, int socket, short events, int wake) {
  using std::chrono::milliseconds;
  pollfd watched[] = {{socket, events, 0}, {wake, POLLIN, 0}};
  for (;;) {
    // ppoll() would take nanoseconds. But on 32 bits, _FORTIFY_SOURCE makes it misread them.
    const int64_t left =
        std::chrono::ceil<milliseconds>(deadline - std::chrono::steady_clock::now()).count();
    // Rounding up keeps a last 0.4 ms from becoming a time-out of 0, which would spin. A deadline
    // of max() is cut to INT_MAX, about 24 days, after which the loop goes on.
    const int timeout = static_cast<int>(std::clamp<int64_t>(left, 0, INT_MAX));
    // If a signal makes poll() return -1, the loop polls again for the time left. Even a deadline
    // in the past allows one look.
    if (poll(watched, std::size(watched), timeout) > 0) return true;
    if (left <= 0) return false;
  }
}

// The caller holds the table's lock. The first result stays: a waiter that Abort has ended still
// returns -kAborted if Close follows.
void EndWaits(const Socket& socket, int32_t result) {
  for (Socket::Waiter* waiter : socket.waiters) {
    if (waiter->result != 0) continue;
    waiter->result = result;
    eventfd_write(waiter->wake, 1);
  }
}

}  // namespace

SocketTable& SocketTable::Get() {
  static base::NoDestructor<SocketTable> table;
  return *table;
}

int32_t SocketTable::Add(base::Descriptor descriptor, Socket socket) {
  if (!descriptor) return ResultOf(-1);
  constexpr size_t kLongestName = 31;
  if (socket.name.size() > kLongestName) socket.name.resize(kLongestName);

  base::Lock hold(lock);
  sockets_.emplace(descriptor.get(), std::move(socket));
  return descriptor.Release();
}

// The pointer outlasts changes to other entries, since a std::map doesn't move its nodes. Wait
// relies on this while it polls.
Socket* SocketTable::Find(int32_t id) {
  const auto found = sockets_.find(id);
  return found == sockets_.end() || found->second.closing ? nullptr : &found->second;
}

int32_t SocketTable::Close(int32_t id) {
  base::Lock hold(lock);
  Socket* const socket = Find(id);
  if (socket == nullptr) return -kBadDescriptor;

  // As soon as the number is closed, Linux may give it to a new socket, so first wait until no call
  // uses it any more.
  socket->closing = true;
  // Find now returns null for this id, so no waiter can join. The wait below releases the lock,
  // which lets the ended calls reach Leave.
  EndWaits(*socket, -kBadDescriptor);
  while (!socket->waiters.empty()) waiter_left_.wait(lock);
  for (auto& [unused, other] : sockets_) {
    if (other.watcher) other.watcher->OnClose(id);
  }
  // Flags that vanish with the socket must leave the count too, or TakeOwedAbort would take the
  // lock from then on for nothing.
  aborts_owed_ -= static_cast<int32_t>(std::ranges::count(socket->abort_owed, true));
  sockets_.erase(id);
  return ResultOf(close(id));
}

int32_t SocketTable::Abort(int32_t id, bool for_good) {
  base::Lock hold(lock);
  Socket* const socket = Find(id);
  if (socket == nullptr) return -kBadDescriptor;

  if (socket->kind == SocketKind::kEventSet) return -kNothingToAbort;  // use AbortEventSet

  socket->aborted_for_good |= for_good;
  // Nobody waits here, so the abort is kept for the next Wait, which clears it.
  if (socket->kind == SocketKind::kPackets && socket->waiters.empty()) {
    socket->abort_pending = true;
    return 0;
  }

  bool awaited = for_good || !socket->waiters.empty() || socket->kind == SocketKind::kResolver;
  EndWaits(*socket, -kAborted);
  for (auto& [unused, other] : sockets_) {
    if (other.watcher && other.watcher->OnAbort(id)) awaited = true;
  }
  return awaited ? 0 : -kNothingToAbort;
}

void SocketTable::WithdrawAbort(int32_t id) {
  base::Lock hold(lock);
  for (auto& [unused, other] : sockets_) {
    if (other.watcher) other.watcher->OnAbortWithdrawn(id);
  }
}

int32_t SocketTable::Activate(int32_t id) {
  base::Lock hold(lock);
  Socket* const socket = Find(id);
  if (socket == nullptr || !socket->idle) return 0;
  socket->idle = false;
  int32_t result = 0;
  for (auto& [unused, other] : sockets_) {
    // A failure doesn't end the loop, so each watcher is told. The lowest number wins: 0 and -12
    // give -12.
    if (other.watcher) result = std::min(result, other.watcher->OnActive(id));
  }
  return result;
}

void SocketTable::Leave(Socket* socket, Socket::Waiter* waiter) {
  std::erase(socket->waiters, waiter);
  if (socket->closing) waiter_left_.notify_all();
}

void SocketWait::OweAbort() {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  Socket* const socket = table.Find(id_);
  if (socket == nullptr || socket->aborted_for_good) return;
  // Two aborts in the same direction count once, so the count matches the flags.
  if (!std::exchange(socket->abort_owed[direction_], true)) ++table.aborts_owed_;
}

bool SocketWait::TakeOwedAbort() {
  SocketTable& table = SocketTable::Get();
  if (table.aborts_owed_ == 0) return false;
  base::Lock hold(table.lock);
  Socket* const socket = table.Find(id_);
  if (socket == nullptr || !std::exchange(socket->abort_owed[direction_], false)) return false;
  --table.aborts_owed_;
  return true;
}

int32_t SocketWait::Wait() {
  if (WaitLimit::HasPassed()) return -kTimedOut;
  SocketTable& table = SocketTable::Get();
  const bool sends = direction_ == kToSend;
  Socket::Waiter waiter{.wake = -1, .sends = sends};
  Socket* socket;
  {
    base::Lock hold(table.lock);
    socket = table.Find(id_);
    if (socket == nullptr) return -kBadDescriptor;
    if (socket->aborted_for_good || std::exchange(socket->abort_pending, false)) return -kAborted;
    if (socket->non_blocking != 0) return -kWouldBlock;
    waiter.wake = ThreadWake();
    if (waiter.wake < 0) return -kNoBuffers;
    socket->waiters.push_back(&waiter);
    // Later Waits keep this deadline, so retries share one time-out: of 500000 microseconds, a
    // first Wait of 200 ms leaves about 300 ms. A time-out of 0 sets no end.
    if (deadline_ == Clock::time_point()) {
      const int32_t timeout = sends ? socket->send_timeout : socket->receive_timeout;
      deadline_ = timeout > 0 ? Clock::now() + std::chrono::microseconds(timeout)
                              : Clock::time_point::max();
    }
  }

  const Clock::time_point deadline = std::min(deadline_, WaitLimit::InRealTime());
  const bool ready = PollUntil(deadline, id_, sends ? POLLOUT : POLLIN, waiter.wake);

  base::Lock hold(table.lock);
  // The socket is still there: Close waits for this.
  table.Leave(socket, &waiter);
  // This comes before `ready`, which is also true if only the wake descriptor was readable.
  // Reading sets that back to 0; otherwise the thread's next wait would end at once.
  if (waiter.result != 0) {
    eventfd_t unused;
    eventfd_read(waiter.wake, &unused);
    return waiter.result;
  }
  if (ready) return 0;
  return WaitLimit::HasPassed() ? -kTimedOut : -kWouldBlock;
}

}  // namespace platform
