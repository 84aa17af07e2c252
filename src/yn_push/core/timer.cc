#include "yn_push/core/timer.h"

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

void Timer::Start(std::chrono::milliseconds delay) {
  const int32_t result = callout_.Start(std::chrono::microseconds(delay).count(), this);
  KRO_YN_ASSERT(result >= 0);
}

}  // namespace kro::yn::push
