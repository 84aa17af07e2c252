// The beginning of every public call. Before a call uses a request, a connection, a template or a
// context, it creates one of the objects below:
//
//   RequestCall call(id);
//   if (!call) return call.error();
//
// The object checks that the thread has enough stack left, and finds the request, connection,
// template or context that the id names. What it has found exists until the call returns, even if
// another thread deletes it in the meantime. A call that may need memory is a function-try-block,
// which turns std::bad_alloc into kNoMemory.
#pragma once

#include <cstdint>
#include <memory>
#include <new>
#include <optional>
#include <type_traits>

#include "base/mutex.h"
#include "http/client/objects/context.h"
#include "http/client/objects/request.h"
#include "http/http_error.h"
#include "platform/thread.h"

namespace http {

inline bool HasStackForCall() {
  constexpr size_t kLeastStack = 16336;
  return platform::StackLeft() >= kLeastStack;
}

// Whether a call refuses to run on a nearly full stack. kUnchecked is for the few calls that always
// run, and for parts of a call that has already checked the stack.
enum class Stack { kToBeChecked, kUnchecked };

// A call on a context.
class [[nodiscard]] ContextCall {
 public:
  explicit ContextCall(int32_t number, Stack stack = Stack::kToBeChecked) {
    if (stack == Stack::kToBeChecked && !HasStackForCall()) {
      error_ = kStackTooSmall;
    } else if (!frame::IsContextNumber(number)) {
      error_ = kBadId;
    } else if ((context_ = Contexts().Find(number)) == nullptr) {
      error_ = kNotInitialized;
    }
  }

  // Returns whether the call can use the context. If it can't, it must return error().
  explicit operator bool() const { return context_ != nullptr; }
  int32_t error() const { return error_; }
  Context& operator*() const { return *context_; }
  Context* operator->() const { return context_.get(); }

 private:
  std::shared_ptr<Context> context_;
  int32_t error_ = 0;
};

// A call on a template or a connection, and the base of RequestCall. Takes no lock.
template <typename Object>
class [[nodiscard]] ObjectCall {
 public:
  ObjectCall(frame::ObjectList<Object> Context::*list, int32_t id,
             Stack stack = Stack::kToBeChecked)
      : context_(frame::ContextOf(id), stack) {
    if (!context_) return;
    refusals_before_ = context_->pool->refusals();
    object_ = ((*context_).*list).Find(id);
  }
  ObjectCall(const ObjectCall&) = delete;
  ObjectCall& operator=(const ObjectCall&) = delete;

  // Servers can fill the context's memory with cookies, credentials and redirects. If this call has
  // found the memory full, the context therefore forgets all of them, so that later calls have
  // room.
  ~ObjectCall() {
    if (object_ == nullptr || context_->pool->refusals() == refusals_before_) return;
    context_->cookies.Flush();
    context_->credentials.Flush();
    context_->redirects.Flush();
  }

  explicit operator bool() const { return object_ != nullptr; }
  int32_t error() const { return context_ ? kBadId : context_.error(); }
  Object& operator*() const { return *object_; }
  Object* operator->() const { return object_.get(); }

  Context& context() const { return *context_; }
  const std::shared_ptr<Object>& object() const { return object_; }

 private:
  const ContextCall context_;
  std::shared_ptr<Object> object_;
  uint32_t refusals_before_ = 0;
};

// A call on a request. Holds the request's lock until the call returns.
class [[nodiscard]] RequestCall : public ObjectCall<Request> {
 public:
  explicit RequestCall(int32_t id, Stack stack = Stack::kToBeChecked)
      : ObjectCall(&Context::requests, id, stack) {
    if (*this) hold_.emplace((*this)->lock);
  }

 private:
  std::optional<base::Lock<base::RecursiveMutex>> hold_;
};

// Runs `use(object)` and returns its result, or 0 if it has none.
template <typename Object>
int32_t ResultOf(auto& use, Object& object) {
  if constexpr (std::is_void_v<decltype(use(object))>) {
    use(object);
    return 0;
  } else {
    return use(object);
  }
}

// Whether a call on a connection waits until no request uses that connection.
enum class When { kAtOnce, kIdle };

// A whole call that reads or changes the settings of a template, a connection or a request. Runs
// `use(KroHttpSettings&)` under the lock of the settings, and returns its result, or 0 if it has
// none. Returns kBusy if the connection stays in use for longer than its connect time-out.
int32_t WithSettings(int32_t id, When when, auto use, Stack stack = Stack::kToBeChecked) try {
  const auto use_all = [&](KroHttpSettings& settings) { return ResultOf(use, settings); };
  switch (frame::KindOf(id)) {
    case kTemplate: {
      const ObjectCall call(&Context::templates, id, stack);
      return call ? call->settings.With(use_all) : call.error();
    }
    case kConnection: {
      const ObjectCall call(&Context::connections, id, stack);
      if (!call) return call.error();
      if (when == When::kIdle && !call->AwaitIdle()) return kBusy;
      return call->settings.With(use_all);
    }
    case kRequest: {
      const RequestCall call(id, stack);
      if (!call) return call.error();
      const int32_t result = ResultOf(use, call->settings);
      return result < 0 ? result : call->ConfigureTransport();
    }
    default:
      return ContextCall(0, stack).error();
  }
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

}  // namespace http
