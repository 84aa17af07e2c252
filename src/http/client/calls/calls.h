// What a public call begins with, once it has checked its own arguments: an object that lives as
// long as the call does.
//
//   RequestCall call(id);
//   if (!call) return call.error();
//
// The object checks that enough stack is left and finds what the id names, which then stays to the
// end of the call, whoever deletes it meanwhile. A call that may need memory is a
// function-try-block that turns std::bad_alloc into kNoMemory.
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

// Part of a call that has looked at the stack already, or doesn't have to.
enum class Stack { kToBeChecked, kUnchecked };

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

  // Whether there is a context; else `error` is the result of the call.
  explicit operator bool() const { return context_ != nullptr; }
  int32_t error() const { return error_; }
  Context& operator*() const { return *context_; }
  Context* operator->() const { return context_.get(); }

 private:
  std::shared_ptr<Context> context_;
  int32_t error_ = 0;
};

// A call on an object of one of the context's lists, without a lock.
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

  // Servers can fill the pool through the caches, whose limits know nothing of its size. So a call
  // that has found the pool full leaves them empty, for the calls after it.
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

// Holds the request's lock.
class [[nodiscard]] RequestCall : public ObjectCall<Request> {
 public:
  explicit RequestCall(int32_t id, Stack stack = Stack::kToBeChecked)
      : ObjectCall(&Context::requests, id, stack) {
    if (*this) hold_.emplace((*this)->lock);
  }

 private:
  std::optional<base::Lock<base::RecursiveMutex>> hold_;
};

// What `use(object)` returns, or 0 if it returns nothing.
template <typename Object>
int32_t ResultOf(auto& use, Object& object) {
  if constexpr (std::is_void_v<decltype(use(object))>) {
    use(object);
    return 0;
  } else {
    return use(object);
  }
}

// Whether a call on a connection first waits for the end of its running exchange.
enum class When { kAtOnce, kIdle };

// A whole call that looks at or changes the settings of an object of any kind, under their lock.
// `use(KroHttpSettings&)` returns a result code, or nothing for 0.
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
