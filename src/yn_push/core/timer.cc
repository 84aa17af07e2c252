#include "yn_push/core/timer.h"

#include <algorithm>
#include <memory>
#include <utility>

#include "yn/ynext/panic.h"
#include "yn_push/channel/memory.h"
#include "yn_push/channel/push_error.h"

namespace kro::yn::push {
namespace {

constexpr uint32_t kStackSize = 16384;

CalloutContext* s_calloutContext = nullptr;

}  // namespace

int32_t InitCallout() {
  KRO_YN_ASSERT(s_calloutContext == nullptr);
  std::unique_ptr<CalloutContext> context(new (*kroYnPushMemoryGetAllocator()) CalloutContext);
  if (context == nullptr) return KRO_YN_PUSH_ERROR_OUT_OF_MEMORY;
  const int32_t result = context->Init("KroYnPushCallout", 0, kStackSize, 0);
  if (result < 0) return result;
  s_calloutContext = context.release();
  return 0;
}

void TermCallout() { delete std::exchange(s_calloutContext, nullptr); }

Timer::Timer(std::function<void()> action)
    : action_(std::move(action)), callout_(s_calloutContext) {}

void Timer::Start(std::chrono::seconds delay) {
  Stop();
  deadline_ = platform::After(delay);
  Arm();
}

void Timer::Arm() {
  const auto left = std::chrono::ceil<std::chrono::microseconds>(deadline_ - platform::Now());
  const int32_t result = callout_.Start(std::clamp<int64_t>(left.count(), 0, UINT32_MAX), this);
  KRO_YN_ASSERT(result >= 0);
}

// A callout can't wait as long as a timer may have to, so it is started again until the deadline.
void Timer::onCallout() {
  if (platform::Now() < deadline_) return Arm();
  action_();
}

}  // namespace kro::yn::push
