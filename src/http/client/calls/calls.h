// The frame of the public calls: the stack check, the way from an id to its object, the object's
// lock, and the end of std::bad_alloc. A call checks its own arguments and then returns one of
// these.
//
// `work` returns a result code. While it runs, its object and the context stay, whoever deletes
// them.
#pragma once

#include <cstdint>
#include <memory>

#include "base/mutex.h"
#include "common_lib/frame/no_memory.h"
#include "http/client/objects/context.h"
#include "http/client/objects/request.h"
#include "http/http_error.h"
#include "platform/thread.h"

namespace http {

int32_t OrNoMemory(auto work) { return frame::OrNoMemory(kNoMemory, work); }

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

// Servers can fill the pool through the caches, whose limits know nothing of its size. So a call on
// an object that finds the pool full leaves them empty, for the calls after it.
int32_t MakingRoom(Context& context, auto work) {
  const uint32_t refusals = context.pool->refusals();
  const int32_t result = OrNoMemory(work);
  if (context.pool->refusals() != refusals) {
    context.cookies.Flush();
    context.credentials.Flush();
    context.redirects.Flush();
  }
  return result;
}

template <typename Object>
int32_t InList(frame::ObjectList<Object> Context::*list, int32_t id, auto work) {
  return InContext(frame::ContextOf(id), [&](Context& context) -> int32_t {
    const std::shared_ptr<Object> object = (context.*list).Find(id);
    return object != nullptr ? MakingRoom(context, [&] { return work(context, object); }) : kBadId;
  });
}

int32_t InRequest(int32_t id, auto work) {
  return InList(&Context::requests, id, [&](Context&, const auto& request) {
    base::Lock hold(request->lock);
    return work(*request);
  });
}

// Whether a call on a connection first waits for the end of its running exchange.
enum class When { kAtOnce, kIdle };

int32_t InSettings(int32_t id, When when, auto work) {
  switch (frame::KindOf(id)) {
    case kTemplate:
      return InList(&Context::templates, id,
                    [&](Context&, const auto& found) { return found->settings.With(work); });
    case kConnection:
      return InList(&Context::connections, id, [&](Context&, const auto& connection) {
        if (when == When::kIdle && !connection->AwaitIdle()) return kBusy;
        return connection->settings.With(work);
      });
    case kRequest:
      return InRequest(id, [&](Request& request) {
        const int32_t result = work(request.settings);
        return result < 0 ? result : request.ConfigureTransport();
      });
    default:
      return kBadId;
  }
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

// `work(KroHttpSettings&)`, for an id of any kind and under the lock of its settings.
int32_t WithSettings(int32_t id, When when, auto work) {
  return WithStack([&] { return InSettings(id, when, work); });
}

// The same for a `change` or a `look` that has no result.
int32_t ChangeSettings(int32_t id, auto change) {
  return WithSettings(id, When::kIdle, [&](KroHttpSettings& settings) {
    change(settings);
    return 0;
  });
}

int32_t ReadSettings(int32_t id, auto look) {
  return WithSettings(id, When::kAtOnce, [&](const KroHttpSettings& settings) {
    look(settings);
    return 0;
  });
}

}  // namespace http
