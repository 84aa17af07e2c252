// The frame of the public calls: the stack check, the way from an id to its object, the object's
// lock, and the end of std::bad_alloc. A call checks its own arguments and then returns one of
// these.
//
// `work` returns a result code. While it runs, its object and the context stay, whoever deletes
// them.
#pragma once

#include <cstdint>
#include <memory>
#include <new>

#include "base/mutex.h"
#include "http/client/context.h"
#include "http/client/request.h"
#include "http/http_error.h"
#include "platform/thread.h"

namespace http {

int32_t OrNoMemory(auto work) try { return work(); } catch (const std::bad_alloc&) {
  return kNoMemory;
}

// For a call without an id.
int32_t WithStack(auto work) {
  constexpr size_t kLeastStack = 16336;
  return platform::StackLeft() < kLeastStack ? kStackTooSmall : OrNoMemory(work);
}

// The steps of the frames below, without the stack check.
int32_t InContext(int32_t number, auto work) {
  if (!frame::IsContextNumber(number)) return kBadId;
  const std::shared_ptr<Context> context = Contexts().Find(number);
  return context != nullptr ? work(*context) : kNotInitialized;
}

template <typename Object>
int32_t InList(frame::ObjectList<Object> Context::*list, int32_t id, auto work) {
  return InContext(frame::ContextOf(id), [&](Context& context) -> int32_t {
    const std::shared_ptr<Object> object = (context.*list).Find(id);
    return object != nullptr ? work(context, object) : kBadId;
  });
}

int32_t InRequest(int32_t id, auto work) {
  return InList(&Context::requests, id, [&](Context&, const auto& request) {
    base::Lock hold(request->lock);
    return work(*request);
  });
}

// `work(Context&)`.
int32_t WithContext(int32_t number, auto work) {
  return WithStack([&] { return InContext(number, work); });
}

// `work(Context&, const std::shared_ptr<Object>&)`, without any lock.
template <typename Object>
int32_t WithObject(frame::ObjectList<Object> Context::*list, int32_t id, auto work) {
  return WithStack([&] { return InList(list, id, work); });
}

// `work(Request&)`, under the request's lock.
int32_t WithRequest(int32_t id, auto work) {
  return WithStack([&] { return InRequest(id, work); });
}

}  // namespace http
