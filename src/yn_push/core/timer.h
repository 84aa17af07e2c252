// The push client's timers. They all run on one thread, "KroYnPushCallout".
#pragma once

#include <chrono>
#include <cstdint>
#include <functional>

#include "platform/clock.h"
#include "yn/ynext/time/callout.h"

namespace kro::yn::push {

// Start and end that thread. No timer outlives it.
int32_t InitCallout();
void TermCallout();

// Runs its action once, after any delay that a server may name: a callout alone holds 71 minutes.
// One owner starts and stops it. Start, Stop and the end wait for a running action, so hold no lock
// that it takes.
class Timer final : private Callout::Handler {
 public:
  explicit Timer(std::function<void()> action);

  // Replaces an earlier start.
  void Start(std::chrono::seconds delay);
  void Stop() { callout_.Stop(); }

 private:
  void Arm();
  void onCallout() override;

  const std::function<void()> action_;
  platform::Deadline deadline_;  // changes only while the callout is stopped
  Callout callout_;
};

}  // namespace kro::yn::push
