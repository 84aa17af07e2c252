#include "net/porting/state_machine.h"

#include <algorithm>
#include <bit>
#include <chrono>

#include "net/libnet/clock.h"
#include "net/libnet/net_error.h"
#include "system/kernel/threads.h"

namespace net {
namespace {

// How often the setting that enables the machine is looked at.
constexpr std::chrono::seconds kSettingInterval(1);
// From the end of a run to the next in retry mode; RetryPacing may add to it.
constexpr std::chrono::milliseconds kRetryDelay(100);

constexpr uint32_t kIdleEvents = kTerminate | kStopRequest | kRestartRequest | kStartRequest;
constexpr uint32_t kRunEvents = kStopRequest | kRestartRequest | kFailure | kAddressObtained;

Event FirstOf(uint32_t events) {
  return events == 0 ? kNoEvent : static_cast<Event>(1u << std::countr_zero(events));
}

}  // namespace

int32_t StateMachine::Launch(const char* name, uint32_t stack_size, int32_t priority) {
  if (kroNetGetNameToIndex(KRO_NET_IF_LO0) == kNotStarted) return kNotStarted;
  priority_ = priority;
  const auto run = [](void* machine) -> void* {
    static_cast<StateMachine*>(machine)->Run();
    return nullptr;
  };
  const sched_param scheduling = {priority};
  pthread_attr_t attributes;
  pthread_t thread = {};
  kroPthreadAttrInit(&attributes);
  kroPthreadAttrSetstacksize(&attributes, stack_size);
  kroPthreadAttrSetschedparam(&attributes, &scheduling);
  const int32_t result = kroPthreadCreate(&thread, &attributes, run, this, name);
  kroPthreadAttrDestroy(&attributes);
  if (result == 0) thread_ = thread;
  return result;
}

void StateMachine::Terminate() {
  if (!thread_) return;
  {
    base::Lock hold(lock);
    retry_mode_ = false;
    events_.Set(kStopRequest | kTerminate);
  }
  kroPthreadJoin(*thread_, nullptr);
  thread_.reset();
}

void StateMachine::RequestStart(bool retry_mode) {
  Take(kStopRequest);
  ready_ = false;
  retry_mode_ = retry_mode;
  events_.Set(kStartRequest);
}

void StateMachine::RequestStop() {
  base::Lock hold(lock);
  retry_mode_ = false;
  events_.Set(kStopRequest);
}

void StateMachine::PostFailure(int32_t error) {
  failure_ = error;
  events_.Set(kFailure);
}

void StateMachine::Run() {
  // If a call fails here, the thread tries again. Otherwise the console would stay offline until
  // its next start.
  while (interfaces_.Start() != 0) {
    interfaces_.Stop();
    if (events_.Wait(kTerminate, platform::After(kRetryDelay))) return;
  }
  RunStates();
  interfaces_.Stop();
}

void StateMachine::RunStates() {
  UpdateEnabled();
  for (;;) {
    const Transition step = RunState(state_);
    if (terminated_) return;
    if (Take(kScanRequest)) ServeScanRequest();
    cause_ = step.cause;
    Report(state_.exchange(step.state), step);
  }
}

void StateMachine::Report(int32_t old_state, const Transition& step) {
  callbacks_.CallAll(old_state, step.state, step.cause, step.value);
}

void StateMachine::ServeOnTheSpot() {
  if (Take(kScanRequest)) ServeScanRequest();
  Take(kInterfaceNews);
  interfaces_.Collect();
}

Event StateMachine::Wait(platform::Deadline deadline) {
  for (;;) {
    ServeOnTheSpot();
    if (const Event event = FirstOf(events_.Take(kRunEvents))) return event;
    if (const int32_t error = interfaces_.HasLostInterface() ? kNotPresent : TakeLinkFailure()) {
      failure_ = error;
      return kFailure;
    }
    UpdateEnabled();
    if (!enabled_) return kDisabled;
    if (platform::Now() >= deadline) return kNoEvent;
    events_.Wait(kRunEvents | kScanRequest | kInterfaceNews,
                 std::min(deadline, platform::After(kSettingInterval)));
  }
}

Event StateMachine::WaitIdle() {
  interfaces_.Discard();
  Take(kFailure | kAddressObtained);
  const Event event = WaitForRequestOrRetry();
  terminated_ = event == kTerminate;
  return event;
}

Event StateMachine::WaitForRequestOrRetry() {
  for (;;) {
    const auto pause = enabled_ ? kRetryDelay : kSettingInterval;
    events_.Wait(kIdleEvents | kScanRequest,
                 retry_mode() ? platform::After(pause) : platform::kNever);
    const bool was_enabled = enabled_;
    UpdateEnabled();
    ServeOnTheSpot();
    if (const Event event = TakeRequest()) return event;
    if (!retry_mode()) continue;
    if (was_enabled && !enabled_) return kDisabled;
    if (!enabled_) continue;
    if (const Event event = BeginRetry()) return event;
  }
}

// The lock is held, so that no start is accepted after a stop has been taken and before it has had
// its effect.
Event StateMachine::TakeRequest() {
  base::Lock hold(lock);
  const Event event = FirstOf(events_.Take(kIdleEvents));
  // The stop cancels a start that was accepted before it, so a new one may be requested.
  if (event == kStopRequest) ready_ = true;
  return event;
}

// Waits until the next retry may begin, and returns kRetry. Returns kNoEvent if a request comes
// first.
Event StateMachine::BeginRetry() {
  if (events_.Wait(kIdleEvents, platform::After(pacing_.Delay(MonotonicTime())))) return kNoEvent;
  base::Lock hold(lock);
  if (!ready_ || !retry_mode_) return kNoEvent;
  ready_ = false;
  return kRetry;
}

void StateMachine::EndRun() {
  base::Lock hold(lock);
  ready_ = true;
}

// A setting that is missing is asked for only once. It stays missing, and the registry logs every
// question for it.
void StateMachine::UpdateEnabled() {
  int32_t enabled = 0;
  enabled_is_readable_ = enabled_is_readable_ && ReadEnabled(&enabled) == 0;
  if (enabled_is_readable_) enabled_ = enabled != 0;
}

bool StateMachine::retry_mode() const {
  base::Lock hold(lock);
  return retry_mode_;
}

}  // namespace net
