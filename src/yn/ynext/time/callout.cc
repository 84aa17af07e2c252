#include "yn/ynext/time/callout.h"

#include <chrono>

#include "base/no_destructor.h"

namespace {

KroYnCalloutCtx* DefaultContext() {
  static base::NoDestructor<KroYnCalloutCtx> context;
  return &*context;
}

void Fire(KroYnCalloutCtx& context, const KroYnCalloutEntry& entry) REQUIRES(context.mutex) {
  const KroYnCalloutEntry due = entry;  // a copy, since the entry may soon be armed again or gone
  context.armed.Remove(entry);
  context.running = &entry;
  {
    base::Unlock meanwhile(context.mutex);
    due.handler(due.argument);
  }
  context.running = nullptr;
  context.handler_returned.NotifyAll();
}

void* TimerThread(void* argument) {
  KroYnCalloutCtx& context = *static_cast<KroYnCalloutCtx*>(argument);
  base::Lock hold(context.mutex);
  while (context.open) {
    const KroYnCalloutEntry* first = context.armed.first();
    const platform::Deadline deadline = first != nullptr ? first->deadline : platform::kNever;
    if (deadline <= platform::Now()) {
      Fire(context, *first);
    } else {
      context.changed.WaitUntil(context.mutex, deadline);
    }
  }
  return nullptr;
}

int32_t Arm(KroYnCalloutCtx& context, KroYnCalloutEntry& entry, uint64_t delay_us,
            KroYnCalloutHandler handler, void* argument) REQUIRES(context.mutex) {
  using std::chrono::microseconds;
  if (!context.open) return KRO_YN_ARCH_ERROR_CALLOUT_NOT_INITIALIZED;
  if (context.armed.Contains(entry)) return KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_STARTED;
  const auto deadline = std::chrono::ceil<microseconds>(platform::After(microseconds(delay_us)));
  entry = {nullptr, handler, deadline, argument};
  context.armed.Insert(entry);
  if (context.armed.first() == &entry) context.changed.NotifyOne();
  return 0;
}

// Takes the entry off the list and returns true if it was there. If it was the first, the thread is
// woken now, because it would otherwise wake later for nothing.
bool Disarm(KroYnCalloutCtx& context, const KroYnCalloutEntry& entry) REQUIRES(context.mutex) {
  if (context.armed.first() == &entry) context.changed.NotifyOne();
  return context.armed.Remove(entry);
}

}  // namespace

int32_t kroYnCalloutInitCtx(KroYnCalloutCtx* context, const char* name, uint32_t stack_size,
                            int32_t priority, uint64_t affinity) {
  base::Lock hold(context->mutex);
  if (context->open) return KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_INITIALIZED;
  const int32_t result = kroYnCreateThread(&context->thread, TimerThread, context, priority,
                                           stack_size, affinity, name);
  context->open = result == 0;
  return result;
}

void kroYnCalloutTermCtx(KroYnCalloutCtx* context) {
  base::Lock hold(context->mutex);
  if (!context->open) return;
  context->open = false;
  context->armed.Clear();
  context->changed.NotifyOne();
  const KroYnThread thread = context->thread;
  base::Unlock meanwhile(context->mutex);
  kroYnJoinThread(thread, nullptr);
}

int32_t kroYnCalloutStartOnCtx(KroYnCalloutCtx* context, KroYnCalloutEntry* entry,
                               uint32_t delay_us, KroYnCalloutHandler handler, void* argument) {
  base::Lock hold(context->mutex);
  return Arm(*context, *entry, delay_us, handler, argument);
}

int32_t kroYnCalloutStopOnCtx(KroYnCalloutCtx* context, KroYnCalloutEntry* entry,
                              int32_t* removed) {
  base::Lock hold(context->mutex);
  if (!context->open) return KRO_YN_ARCH_ERROR_CALLOUT_NOT_INITIALIZED;
  const bool was_armed = Disarm(*context, *entry);
  if (removed != nullptr) *removed = was_armed;
  return 0;
}

int32_t kroYnCalloutInit(uint32_t stack_size, int32_t priority) {
  return kroYnCalloutInitCtx(DefaultContext(), "KroYnCallout", stack_size, priority, 0);
}

void kroYnCalloutTerm() { kroYnCalloutTermCtx(DefaultContext()); }

int32_t kroYnCalloutStart(KroYnCalloutEntry* entry, uint32_t delay_us, KroYnCalloutHandler handler,
                          void* argument) {
  return kroYnCalloutStartOnCtx(DefaultContext(), entry, delay_us, handler, argument);
}

int32_t kroYnCalloutStop(KroYnCalloutEntry* entry, int32_t* removed) {
  return kroYnCalloutStopOnCtx(DefaultContext(), entry, removed);
}

namespace kro::yn {

int32_t CalloutContext::Init(const Param* param) {
  return Init(param->name, param->priority, param->stack_size, param->affinity);
}

int32_t CalloutContext::Init(const char* name, int32_t priority, uint32_t stack_size,
                             uint64_t affinity) {
  const int32_t result = kroYnCalloutInitCtx(&context_, name, stack_size, priority, affinity);
  return result == KRO_YN_ARCH_ERROR_CALLOUT_ALREADY_INITIALIZED
             ? KRO_YN_EXT_ERROR_ALREADY_INITIALIZED
             : result;
}

Callout::~Callout() {
  base::Lock hold(context_.mutex);
  StopLocked();
  // A handler may destroy its own callout. The next callout may then get the same address, and must
  // not be mistaken for the one that is running.
  if (context_.running == &entry_) context_.running = nullptr;
}

int32_t Callout::Start(uint64_t delay_us, Handler* handler) {
  if (handler == nullptr) return KRO_YN_EXT_ERROR_INVALID_ARGUMENT;
  base::Lock hold(context_.mutex);
  StopLocked();
  // Another thread is waiting in Stop and would undo this start. If the handler kept restarting the
  // timer, that thread might never get its turn.
  if (waiting_to_stop_ > 0) return 0;
  fired_ = false;
  const int32_t result = Arm(context_, entry_, delay_us, CalloutFunc, this);
  if (result == 0) handler_ = handler;
  return result;
}

void Callout::Stop() {
  base::Lock hold(context_.mutex);
  StopLocked();
}

void Callout::StopLocked() {
  Disarm(context_, entry_);
  ++waiting_to_stop_;
  while (context_.running == &entry_ && !pthread_equal(context_.thread, pthread_self())) {
    context_.handler_returned.Wait(context_.mutex);
  }
  --waiting_to_stop_;
  handler_ = nullptr;
}

// The handler may destroy the callout, so nothing here uses it after the handler's return.
void Callout::CalloutFunc(void* callout) {
  Callout& self = *static_cast<Callout*>(callout);
  self.fired_ = true;
  self.handler_.load()->onCallout();
}

}  // namespace kro::yn
