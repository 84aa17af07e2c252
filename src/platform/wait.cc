#include "platform/wait.h"

#include <algorithm>
#include <utility>

namespace platform {
namespace {

base::Mutex waits_mutex;
WhenTimePasses* first_wait GUARDED_BY(waits_mutex) = nullptr;

}  // namespace

void Condition::NotifyOne() {
  // The lock is held to the end: as soon as a waiter sees the new count, it may destroy this
  // object.
  std::lock_guard hold(inner_);
  ++notifications_;
  changed_.notify_one();
}

void Condition::NotifyAll() {
  // The lock is held to the end: as soon as a waiter sees the new count, it may destroy this
  // object.
  std::lock_guard hold(inner_);
  ++notifications_;
  changed_.notify_all();
}

uint64_t Condition::Notifications() {
  std::lock_guard hold(inner_);
  return notifications_;
}

bool Condition::AwaitNotification(uint64_t seen, Deadline deadline) {
  if (deadline == kNever) {
    std::unique_lock hold(inner_);
    changed_.wait(hold, [&] { return notifications_ != seen; });
    return true;
  }
  const WhenTimePasses look_again(deadline, [this] {
    std::lock_guard hold(inner_);
    changed_.notify_all();
  });
  std::unique_lock hold(inner_);
  while (notifications_ == seen) {
    const Clock::duration left = deadline - Now();
    if (left <= left.zero()) return false;
    changed_.wait_for(hold, left);
  }
  return true;
}

void SleepUntil(Deadline deadline) {
  base::Mutex mutex;
  base::Lock hold(mutex);
  Condition().WaitUntil(mutex, deadline);
}

WhenTimePasses::WhenTimePasses(Deadline deadline, std::function<void()> wake)
    : deadline_(deadline), wake_(std::move(wake)) {
  base::Lock hold(waits_mutex);
  next_ = std::exchange(first_wait, this);
}

WhenTimePasses::~WhenTimePasses() {
  base::Lock hold(waits_mutex);
  WhenTimePasses** link = &first_wait;
  while (*link != this) link = &(*link)->next_;
  *link = next_;
}

void WakeTimedWaits() {
  base::Lock hold(waits_mutex);
  for (const WhenTimePasses* wait = first_wait; wait != nullptr; wait = wait->next_) wait->wake_();
}

std::vector<Deadline> PendingDeadlines() {
  std::vector<Deadline> deadlines;
  base::Lock hold(waits_mutex);
  for (const WhenTimePasses* wait = first_wait; wait != nullptr; wait = wait->next_) {
    deadlines.push_back(wait->deadline_);
  }
  std::ranges::sort(deadlines);
  return deadlines;
}

}  // namespace platform
