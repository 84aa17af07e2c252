#include "net/porting/state_machine.h"

#include <algorithm>
#include <bit>
#include <chrono>

#include "net/libnet/clock.h"
#include "net/libnet/net_error.h"
#include "system/kernel/threads.h"

namespace net {
namespace {

constexpr std::chrono::seconds kSecondLook(1);  // see InterfaceWatch::wants_second_look
// The time from the end of a run to the next one in retry mode. RetryPacing may add to it.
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
  int32_t enabled = 0;
  ReadEnabled(&enabled);
  enabled_ = enabled != 0;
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
    if (platform::Now() >= deadline) return kNoEvent;
    const auto second_look =
        interfaces_.wants_second_look() ? platform::After(kSecondLook) : platform::kNever;
    events_.Wait(kRunEvents | kScanRequest | kInterfaceNews, std::min(deadline, second_look));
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
    const bool retries = enabled_ && retry_mode();
    events_.Wait(kIdleEvents | kScanRequest,
                 retries ? platform::After(kRetryDelay) : platform::kNever);
    ServeOnTheSpot();
    if (const Event event = TakeRequest()) return event;
    if (!retries) continue;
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

bool StateMachine::retry_mode() const {
  base::Lock hold(lock);
  return retry_mode_;
}

}  // namespace net
