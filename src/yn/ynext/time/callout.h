// Callouts: timers that fire once. Each belongs to a context, which has one thread of its own. On
// that thread the handlers run one at a time, in the order of their deadlines, and without a lock.
// If two deadlines are equal, the timer that was started last fires first. Delays are in
// microseconds.
//
// Any thread may start and stop a timer, even from a handler. Only the owner starts and ends a
// context, and never from a handler.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/mutex.h"
#include "common_lib/frame/deadline_list.h"
#include "platform/wait.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/thread/thread.h"

using KroYnCalloutHandler = void (*)(void* argument);

// A timer. The caller provides the record, and must not move or delete it while the timer is armed,
// which means that it is started and hasn't fired yet.
struct KroYnCalloutEntry {
  KroYnCalloutEntry* next;
  KroYnCalloutHandler handler;
  platform::Deadline deadline;  // rounded up to a whole microsecond
  void* argument;
};

// A context: its thread and the timers that are armed.
struct KroYnCalloutCtx {
  base::Mutex mutex;
  platform::Condition changed;
  platform::Condition handler_returned;
  bool open GUARDED_BY(mutex) = false;
  KroYnThread thread GUARDED_BY(mutex){};
  frame::DeadlineList<KroYnCalloutEntry, frame::Ties::kLastArmedFirst> armed GUARDED_BY(mutex);
  const KroYnCalloutEntry* running GUARDED_BY(mutex) = nullptr;  // may be gone: only compared
};

// Starts the context's thread.
int32_t kroYnCalloutInitCtx(KroYnCalloutCtx* context, const char* name, uint32_t stack_size,
                            int32_t priority, uint64_t affinity);
// Ends the context's thread, and waits for a handler that is running. Timers that are still armed
// never fire.
void kroYnCalloutTermCtx(KroYnCalloutCtx* context);
// Starts a timer, which calls `handler(argument)` after the delay. If the timer is already armed,
// the call returns KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_STARTED and changes nothing.
int32_t kroYnCalloutStartOnCtx(KroYnCalloutCtx* context, KroYnCalloutEntry* entry,
                               uint32_t delay_us, KroYnCalloutHandler handler, void* argument);
// Stops a timer. It doesn't wait for a handler that is already running. `removed`, which may be
// null, gets 1 if the timer was armed, and otherwise 0.
int32_t kroYnCalloutStopOnCtx(KroYnCalloutCtx* context, KroYnCalloutEntry* entry, int32_t* removed);

// ---- Timers on the default context, which is otherwise like any other

int32_t kroYnCalloutInit(uint32_t stack_size, int32_t priority);
void kroYnCalloutTerm();
int32_t kroYnCalloutStart(KroYnCalloutEntry* entry, uint32_t delay_us, KroYnCalloutHandler handler,
                          void* argument);
int32_t kroYnCalloutStop(KroYnCalloutEntry* entry, int32_t* removed);

namespace kro::yn {

// A context as an object. It has to outlive its callouts, but Destroy may be called before they are
// gone.
class CalloutContext : public Object {
 public:
  using Param = Thread::Param;

  ~CalloutContext() override { Destroy(); }

  int32_t Init(const Param* param);
  int32_t Init(const char* name, int32_t priority, uint32_t stack_size, uint64_t affinity);
  void Destroy() { kroYnCalloutTermCtx(&context_); }

 private:
  friend class Callout;

  KroYnCalloutCtx context_;
};

// A timer as an object.
class Callout : public Object {
 public:
  class Handler {
   public:
    // Called when the timer fires. It may start, stop or destroy its own callout.
    virtual void onCallout() = 0;

   protected:
    ~Handler() = default;
  };

  explicit Callout(CalloutContext* context) : context_(context->context_) {}
  // Stops the timer, and waits as Stop does.
  ~Callout() override;

  // Starts the timer. If it is already started, it is stopped first, and the call may have to wait
  // as Stop does.
  int32_t Start(uint64_t delay_us, Handler* handler);
  // Stops the timer. When the call returns, the handler isn't running and won't run, even if it has
  // just started the timer again. The call therefore waits for a running handler, unless the
  // handler itself makes the call. The caller must not hold a lock that the handler takes.
  void Stop();

  // Returns true from Start to Stop, even if the timer has already fired.
  bool IsStarted() const { return handler_ != nullptr; }
  // Returns true from the moment when the timer fires until the next Start.
  bool IsTimedout() const { return fired_; }

 private:
  static void CalloutFunc(void* callout);
  void StopLocked() REQUIRES(context_.mutex);

  KroYnCalloutCtx& context_;
  KroYnCalloutEntry entry_{};
  int32_t waiting_to_stop_ GUARDED_BY(context_.mutex) = 0;
  std::atomic<Handler*> handler_ = nullptr;
  std::atomic<bool> fired_ = false;
};

}  // namespace kro::yn
