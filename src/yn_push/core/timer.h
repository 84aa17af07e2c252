// The push client's timers. Their actions all run on one thread, "KroYnPushCallout".
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "yn/ynext/time/callout.h"

namespace kro::yn::push {

// Starts the timers' thread. Call it before the first timer is created.
int32_t InitCallout();
// Ends the timers' thread. All timers must have been destroyed.
void TermCallout();

// Runs its action once, after a delay. Start, Stop and the destructor wait for an action that is
// running, so the caller must not hold a lock that the action takes. Only one thread at a time may
// start or stop a timer.
class Timer final : private Callout::Handler {
 public:
  explicit Timer(std::function<void()> action);

  // Runs the action after `delay`. This replaces an earlier start.
  void Start(std::chrono::milliseconds delay);
  void Stop() { callout_.Stop(); }

 private:
  void onCallout() override { action_(); }

  const std::function<void()> action_;
  Callout callout_;
};

}  // namespace kro::yn::push
