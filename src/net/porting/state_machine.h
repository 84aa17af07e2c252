// The state machine that network control and access-point control are based on. It has a thread
// that runs one state after the other, and calls the callbacks at each step from one state to the
// next. Requests reach the thread as events. In retry mode it starts again by itself whenever a run
// has ended. A subclass supplies the states. A run begins and ends in state 0.
//
// The thread sleeps until there is a request or news of an interface. A machine that the settings
// switch off refuses every run, and doesn't try again.
//
// Locks, in the order in which they are taken: the callback table's, the socket layer's, `lock`,
// the event flag's. The socket layer must therefore not be called while `lock` is held.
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

// Why the thread's wait has ended. If there are several events at the same time, the wait returns
// the one that comes first in this list, and drops the others.
enum Event : uint32_t {
  kNoEvent = 0,
  kTerminate = 1 << 0,
  kStopRequest = 1 << 1,
  kStartRequest = 1 << 2,
  kRestartRequest = 1 << 3,
  kFailure = 1 << 4,  // failure() has its code
  kAddressObtained = 1 << 5,
  kScanRequest = 1 << 6,    // served during the wait, which then continues
  kInterfaceNews = 1 << 7,  // served during the wait, which then continues
  kRetry = 1 << 8,          // nobody posts it: the wait itself finds that the next retry is due
};

// How a state ends: with the next state, the cause, and a value that depends on the cause. The
// callbacks get all three.
struct Transition {
  int32_t state;
  int32_t cause;
  int32_t value = 0;
};

// Any thread may request a start or a stop, send an event, ask for the state and use the callbacks.
// Launch and Terminate are for the machine's owner. Everything else is for the state thread alone:
// the waits, what they find out, and the private members that are neither atomic nor guarded by
// `lock`.
class StateMachine {
 public:
  StateMachine(const StateMachine&) = delete;
  StateMachine& operator=(const StateMachine&) = delete;

  // Starts the state thread. The socket layer must be started.
  int32_t Launch(const char* name, uint32_t stack_size, int32_t priority);
  // Ends the run as a stop request does, and returns when the state thread has ended.
  void Terminate() EXCLUDES(lock);

  // Returns true if a new run may be requested: when the last one has come back to state 0, and not
  // in retry mode. While it returns false, only the state thread changes the settings of the run.
  bool accepts_start() const REQUIRES(lock) { return ready_ && !retry_mode_; }
  // Asks the state thread to begin a run, if accepts_start(). This cancels a stop that was
  // requested earlier.
  void RequestStart(bool retry_mode) REQUIRES(lock);
  // Asks the state thread to end the run, and leaves retry mode.
  void RequestStop() EXCLUDES(lock);
  // Sends an event to the state thread.
  void Post(Event event) { events_.Set(event); }
  // Sends kFailure with its code to the state thread.
  void PostFailure(int32_t error);

  int32_t state() const { return state_; }
  // Returns true if there is information about the connection or the access point for callers:
  // during a run, and between the runs of retry mode.
  bool has_information() const REQUIRES(lock) { return retry_mode_ || (state_ != 0 && !ready_); }
  CallbackTable& callbacks() { return callbacks_; }

  // The wait of state 0. First it forgets failures and interface events that are left from the last
  // run. After kStartRequest and kRetry a run begins; after kStopRequest, kRestartRequest and
  // kTerminate the machine stays in state 0.
  Event WaitIdle() EXCLUDES(lock);
  // The wait of all other states. Returns kStopRequest, kRestartRequest, kFailure or
  // kAddressObtained, or kNoEvent when the deadline has passed. If an interface that the run uses
  // disappears, this is a failure with the code net::kNotPresent.
  Event Wait(platform::Deadline deadline = platform::kNever);
  // Forgets those of `events` that are pending, and returns whether there was any.
  bool Take(uint32_t events) { return events_.Take(events) != 0; }
  // Allows the next run. A state calls it last, before the machine returns to state 0.
  void EndRun() EXCLUDES(lock);
  // The transition of a state that ends where it began. It repeats the cause that has led there.
  Transition Stay() const { return {state_, cause_}; }

  // Returns whether the settings switch the machine on.
  bool enabled() const { return enabled_; }
  int32_t failure() const { return failure_; }
  int32_t priority() const { return priority_; }
  InterfaceWatch& interfaces() { return interfaces_; }

  // Guards the decision whether a run may start, and what a subclass shares with its callers.
  mutable base::Mutex lock;

 protected:
  explicit StateMachine(std::initializer_list<int32_t> interfaces) : interfaces_(interfaces) {}
  // The state thread must have ended.
  ~StateMachine() = default;

  // Runs one state until it ends. Like the other virtual functions, it is called on the state
  // thread.
  virtual Transition RunState(int32_t state) = 0;
  // Reads whether the settings switch the machine on. It is called once, because they never change
  // while the process runs.
  virtual int32_t ReadEnabled(int32_t* enabled) = 0;
  // Takes the link's events from interfaces(), and returns the error that they mean, or 0.
  virtual int32_t TakeLinkFailure() = 0;
  // Makes the scan for Wi-Fi networks that somebody has asked for. Only network control overrides
  // this.
  virtual void ServeScanRequest() {}
  // Reports a step to the callbacks. A subclass may write log lines as well.
  virtual void Report(int32_t old_state, const Transition& step);

 private:
  void Run();
  void RunStates();
  void ServeOnTheSpot();
  Event WaitForRequestOrRetry() EXCLUDES(lock);
  Event TakeRequest() EXCLUDES(lock);
  Event BeginRetry() EXCLUDES(lock);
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

  InterfaceWatch interfaces_;
  RetryPacing pacing_;
  int32_t cause_ = 0;
  bool enabled_ = false;
  bool terminated_ = false;
};

}  // namespace net
