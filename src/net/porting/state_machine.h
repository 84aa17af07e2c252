// What network control and access-point control have in common: a thread that runs one state after
// the other and tells the callbacks of each step, requests that reach it as events, and a retry
// mode in which it starts again by itself. A subclass supplies the states; it begins and ends in
// state 0.
//
// A wait ends at once for a request, and for news of an interface. The setting that enables the
// machine is looked at once a second. A machine that neither runs nor is in retry mode sleeps until
// the next request.
//
// Locks, in their order: the callback table's, the socket layer's, `lock`, the event flag's. So
// nobody calls the socket layer while holding `lock`.
#pragma once

#include <pthread.h>

#include <atomic>
#include <cstdint>
#include <initializer_list>
#include <optional>

#include "base/mutex.h"
#include "common_lib/frame/event_flag.h"
#include "net/porting/callback_table.h"
#include "net/porting/interface_watch.h"
#include "net/porting/retry_pacing.h"
#include "platform/net/interface_events.h"

namespace net {

// Why a wait has ended. Of events that come together, the first in this list counts and the others
// are dropped.
enum Event : uint32_t {
  kNoEvent = 0,
  kTerminate = 1 << 0,
  kStopRequest = 1 << 1,
  kStartRequest = 1 << 2,
  kRestartRequest = 1 << 3,
  kFailure = 1 << 4,  // failure() has its code
  kAddressObtained = 1 << 5,
  // Never end a wait: they are served on the spot.
  kScanRequest = 1 << 6,
  kInterfaceNews = 1 << 7,
  // Never posted: the waits find them.
  kDisabled = 1 << 8,
  kRetry = 1 << 9,
};

// How a state ends. The callbacks get all three.
struct Transition {
  int32_t state;
  int32_t cause;
  int32_t value = 0;
};

class StateMachine {
 public:
  StateMachine(const StateMachine&) = delete;
  StateMachine& operator=(const StateMachine&) = delete;

  // Starts the thread. Needs the socket layer started.
  int32_t Launch(const char* name, uint32_t stack_size, int32_t priority);
  // Stops as on request, and returns when the thread has ended.
  void Terminate() EXCLUDES(lock);

  // For any thread.

  // One run at a time: a start may be requested only when the last run has come back to state 0,
  // and not in retry mode. Until then the settings of the run are the state thread's.
  bool accepts_start() const REQUIRES(lock) { return ready_ && !retry_mode_; }
  // A stop that was requested earlier no longer counts.
  void RequestStart(bool retry_mode) REQUIRES(lock);
  // Also ends retry mode.
  void RequestStop() EXCLUDES(lock);
  void Post(Event event) { events_.Set(event); }
  void PostFailure(int32_t error);

  int32_t state() const { return state_; }
  // During a run, and between the runs of retry mode.
  bool has_information() const REQUIRES(lock) { return retry_mode_ || (state_ != 0 && !ready_); }
  CallbackTable& callbacks() { return callbacks_; }

  // For the states.

  // The wait of state 0, which first forgets what is left of the last run. kStartRequest or kRetry:
  // a run begins. kStopRequest, kRestartRequest, kDisabled, kTerminate: none does.
  Event WaitIdle() EXCLUDES(lock);
  // The wait of a run: kStopRequest, kRestartRequest, kFailure, kAddressObtained or kDisabled, or
  // kNoEvent when the time is over. An interface that goes away under the run is the failure
  // net::kNotPresent.
  Event Wait(platform::Deadline deadline = platform::kNever);
  // Takes those of the events that are pending, and says whether any was.
  bool Take(uint32_t events) { return events_.Take(events) != 0; }
  // The last step on every way back to state 0.
  void EndRun() EXCLUDES(lock);
  // Stays in the state, for the cause that led there.
  Transition Stay() const { return {state_, cause_}; }

  bool enabled() const { return enabled_; }
  int32_t failure() const { return failure_; }
  int32_t priority() const { return priority_; }
  InterfaceWatch& interfaces() { return interfaces_; }

  // Guards who may start a run, and what a subclass shares with its callers.
  mutable base::Mutex lock;

 protected:
  explicit StateMachine(std::initializer_list<int32_t> interfaces) : interfaces_(interfaces) {}
  // Not while the thread runs.
  ~StateMachine() = default;

  // All on the state thread.
  virtual Transition RunState(int32_t state) = 0;
  virtual int32_t ReadEnabled(int32_t* enabled) = 0;
  // Takes the link's events from interfaces(), and returns the error that they mean, or 0.
  virtual int32_t TakeLinkFailure() = 0;
  virtual void ServeScanRequest() {}
  virtual void Report(int32_t old_state, const Transition& step);

 private:
  void Run();
  void RunStates();
  void ServeOnTheSpot();
  Event WaitForRequestOrRetry() EXCLUDES(lock);
  Event TakeRequest() EXCLUDES(lock);
  Event BeginRetry() EXCLUDES(lock);
  void UpdateEnabled();
  bool retry_mode() const EXCLUDES(lock);

  std::optional<pthread_t> thread_;
  int32_t priority_ = 0;

  bool ready_ GUARDED_BY(lock) = true;
  bool retry_mode_ GUARDED_BY(lock) = false;
  frame::EventFlag events_;
  const platform::InterfaceNews news_{[this] { events_.Set(kInterfaceNews); }};
  CallbackTable callbacks_;
  std::atomic<int32_t> state_ = 0;
  std::atomic<int32_t> failure_ = 0;

  // The state thread's alone.
  InterfaceWatch interfaces_;
  RetryPacing pacing_;
  int32_t cause_ = 0;
  bool enabled_ = false;
  bool enabled_is_readable_ = true;
  bool terminated_ = false;
};

}  // namespace net
