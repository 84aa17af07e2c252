// One-shot timers. A context has one thread, on which its handlers run one at a time, by deadline,
// under no lock; of equal deadlines the last armed comes first. Delays are microseconds.
//
// Timers are started and stopped from any thread, also from handlers. A context's start and end are
// its owner's, and not for its handlers.
#pragma once

#include <atomic>
#include <cstdint>

#include "base/mutex.h"
#include "common_lib/frame/deadline_list.h"
#include "platform/wait.h"
#include "yn/ynext/memory/object.h"
#include "yn/ynext/thread/thread.h"

using KroYnCalloutHandler = void (*)(void* argument);

// The caller's, and in place for as long as it is armed.
struct KroYnCalloutEntry {
  KroYnCalloutEntry* next;
  KroYnCalloutHandler handler;
  platform::Deadline deadline;  // in whole microseconds
  void* argument;
};

struct KroYnCalloutCtx {
  base::Mutex mutex;
  platform::Condition changed;
  platform::Condition handler_returned;
  bool open GUARDED_BY(mutex) = false;
  KroYnThread thread GUARDED_BY(mutex){};
  frame::DeadlineList<KroYnCalloutEntry, frame::Ties::kLastArmedFirst> armed GUARDED_BY(mutex);
  const KroYnCalloutEntry* running GUARDED_BY(mutex) = nullptr;  // compared, never followed
};

int32_t kroYnCalloutInitCtx(KroYnCalloutCtx* context, const char* name, uint32_t stack_size,
                            int32_t priority, uint64_t affinity);
// Waits for a running handler. Entries that are still armed never fire.
void kroYnCalloutTermCtx(KroYnCalloutCtx* context);
// KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_STARTED for an armed entry, which stays as it is.
int32_t kroYnCalloutStartOnCtx(KroYnCalloutCtx* context, KroYnCalloutEntry* entry,
                               uint32_t delay_us, KroYnCalloutHandler handler, void* argument);
// Does not wait for a running handler. `removed`, which may be null, says whether it was armed.
int32_t kroYnCalloutStopOnCtx(KroYnCalloutCtx* context, KroYnCalloutEntry* entry, int32_t* removed);

// The same on the default context.
int32_t kroYnCalloutInit(uint32_t stack_size, int32_t priority);
void kroYnCalloutTerm();
int32_t kroYnCalloutStart(KroYnCalloutEntry* entry, uint32_t delay_us, KroYnCalloutHandler handler,
                          void* argument);
int32_t kroYnCalloutStop(KroYnCalloutEntry* entry, int32_t* removed);

namespace kro::yn {

// Outlives its callouts, though Destroy may come before their end.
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

class Callout : public Object {
 public:
  class Handler {
   public:
    // May start, stop or destroy its own callout.
    virtual void onCallout() = 0;

   protected:
    ~Handler() = default;
  };

  explicit Callout(CalloutContext* context) : context_(context->context_) {}
  // Stops it.
  ~Callout() override;

  // Stops first, and so may wait as Stop does.
  int32_t Start(uint32_t delay_us, Handler* handler);
  // Afterwards the handler does not run, and will not, even if it has just started the callout
  // again. So this waits for one that is running, unless that is the caller: hold no lock that the
  // handler takes.
  void Stop();

  // From Start to Stop, also when it has fired.
  bool IsStarted() const { return handler_ != nullptr; }
  // From the moment it fires until the next Start.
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
