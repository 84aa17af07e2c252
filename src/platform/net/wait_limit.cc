/*
 * Keeps a deadline for each thread and one clock shift for all. A WaitLimit narrows its thread's
 * deadline and later restores the outer one, so nested limits must end in reverse order.
 */
#include "platform/net/wait_limit.h"

#include <algorithm>
#include <atomic>
#include <utility>

namespace platform {
namespace {

thread_local WaitLimit::Deadline current_limit = WaitLimit::kNone;
std::atomic<std::chrono::nanoseconds> moved_by = std::chrono::nanoseconds::zero();

}  // namespace

WaitLimit::Clock::time_point WaitLimit::Clock::now() {
  return time_point(std::chrono::steady_clock::now().time_since_epoch() + moved_by.load());
}

WaitLimit::WaitLimit(Deadline deadline)
    : outer_(std::exchange(current_limit, std::min(deadline, current_limit))) {}

WaitLimit::~WaitLimit() { current_limit = outer_; }

WaitLimit::Deadline WaitLimit::Current() { return current_limit; }

std::chrono::steady_clock::time_point WaitLimit::InRealTime() {
  using std::chrono::steady_clock;
  if (current_limit == kNone) return steady_clock::time_point::max();
  // Only the time left carries over: if PassTime has skipped 3 s of a 5 s limit, this is 2 s from
  // now.
  return steady_clock::now() + (current_limit - Clock::now());
}

void WaitLimit::PassTime(std::chrono::nanoseconds time) { moved_by = moved_by.load() + time; }

}  // namespace platform
