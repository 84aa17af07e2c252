#include "platform/net/wait_limit.h"

#include <algorithm>
#include <utility>

namespace platform {
namespace {

thread_local Deadline current_limit = kNever;

}  // namespace

WaitLimit::WaitLimit(Deadline deadline)
    : outer_(std::exchange(current_limit, std::min(deadline, current_limit))) {}

WaitLimit::~WaitLimit() { current_limit = outer_; }

Deadline WaitLimit::Current() { return current_limit; }

std::chrono::steady_clock::time_point WaitLimit::CurrentInRealTime() {
  using std::chrono::steady_clock;
  if (current_limit == kNever) return steady_clock::time_point::max();
  return steady_clock::now() + (current_limit - Now());
}

}  // namespace platform
