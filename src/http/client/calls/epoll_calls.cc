// The public calls of http_epoll.h: epoll handles, and the wait for non-blocking requests.

#include <algorithm>
#include <array>
#include <chrono>

#include "http/client/calls/calls.h"
#include "http/client/engine/engine.h"
#include "http/client/http.h"
#include "http/client/objects/epoll_table.h"
#include "net/libnet/epoll.h"

namespace http {
namespace {

using enum RequestState;

int32_t FindHandle(KroHttpEpollHandle name, std::shared_ptr<EpollHandle>& handle) {
  if (!HasStackForCall()) return kStackTooSmall;
  handle = EpollHandles().Find(name);
  return handle != nullptr ? 0 : kBadArgument;
}

// Attaches a request to `handle` instead of its old handle. If `handle` is null, the request is
// only detached.
int32_t MoveToHandle(Request& request, const std::shared_ptr<EpollHandle>& handle,
                     void* argument) try {
  if (handle != nullptr) {
    if (const int32_t result = handle->Attach(request.id, argument); result < 0) return result;
  }
  if (const auto old = request.settings.epoll.lock(); old != nullptr && old != handle) {
    old->Detach(request.id);
  }
  request.settings.epoll = handle;
  request.settings.epoll_argument = argument;
  if (request.in_send) return 0;
  const int32_t result = UpdateWatch(request);
  return handle != nullptr ? result : 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

uint32_t StatusOf(const Request& request) {
  switch (request.state) {
    case kFailed:
      return KRO_HTTP_NB_STATUS_ERROR;
    case kEnded:
      return KRO_HTTP_NB_STATUS_RESPONSE | KRO_HTTP_NB_STATUS_COMPLETE;
    case kBodyReady:
      return KRO_HTTP_NB_STATUS_RESPONSE | KRO_HTTP_NB_STATUS_BODY;
    default:
      return request.response.content_length ? KRO_HTTP_NB_STATUS_RUNNING | KRO_HTTP_NB_STATUS_BODY
                                             : KRO_HTTP_NB_STATUS_RUNNING;
  }
}

// Turns the events of a request's socket or lookup into bits of KroHttpNBEventBit. Returns 0 if
// they have come too late to matter.
uint32_t TakeEvents(Request& request, uint32_t events) {
  if (!request.has_lease() || request.in_send) return 0;
  if ((events & KRO_NET_EPOLLABORT) != 0) {
    Fail(request, kAborted);
    return KRO_HTTP_NB_EVENT_HUP;
  }
  if ((events & KRO_NET_EPOLLDESCID) != 0) {
    if (request.state != kResolving) return 0;
    const int32_t result = request.transport().TakeLookupEnd();
    if (result >= 0) return KRO_HTTP_NB_EVENT_RESOLVED;
    request.last_error = result;
    return KRO_HTTP_NB_EVENT_RESOLVER_ERR;
  }
  static_assert(uint32_t{KRO_HTTP_NB_EVENT_IN} == KRO_NET_EPOLLIN &&
                uint32_t{KRO_HTTP_NB_EVENT_OUT} == KRO_NET_EPOLLOUT);
  return events & (KRO_HTTP_NB_EVENT_IN | KRO_HTTP_NB_EVENT_OUT);
}

// Writes the record of an event for the caller. Returns false if there is nothing to report: the
// event has come too late, or it belongs to an idle connection. If the server has closed that
// connection, its socket is closed here.
bool Report(const EpollHandle& handle, const EpollHandle::Event& event, KroHttpNBEvent& record) {
  const std::optional<void*> argument = handle.ArgumentOf(event.id);
  if (!argument) {
    const ObjectCall call(&Context::connections, event.id, Stack::kUnchecked);
    if (call) call->CloseIfIdleAndDead();
    return false;
  }
  const RequestCall call(event.id, Stack::kUnchecked);
  const uint32_t events = call ? TakeEvents(*call, event.events) : 0;
  if (events == 0) return false;
  record = {.events = events, .status = StatusOf(*call), .id = event.id, .userArg = *argument};
  return true;
}

int32_t _kroHttpWaitRequest(EpollHandle& handle, std::span<KroHttpNBEvent> records,
                            int32_t timeout) try {
  using std::chrono::microseconds;
  using std::chrono::steady_clock;
  const auto deadline = steady_clock::now() + microseconds(timeout);
  std::array<EpollHandle::Event, 32> room;
  const std::span events = std::span(room).first(std::min(room.size(), records.size()));
  for (;;) {
    const int32_t count = handle.Wait(events, timeout);
    if (count <= 0) return count;
    int32_t written = 0;
    for (const EpollHandle::Event& event : events.first(count)) {
      if (Report(handle, event, records[written])) ++written;
    }
    if (written > 0) return written;
    if (timeout < 0) continue;
    const auto left = std::chrono::ceil<microseconds>(deadline - steady_clock::now());
    if (left.count() <= 0) return 0;
    timeout = static_cast<int32_t>(left.count());
  }
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

}  // namespace
}  // namespace http

using namespace http;

int32_t kroHttpCreateEpoll(int32_t context, KroHttpEpollHandle* handle) try {
  const ContextCall call(context);
  if (!call) return call.error();
  if (handle == nullptr) return kBadArgument;
  std::shared_ptr<EpollHandle> made;
  const int32_t result = EpollHandle::Create({call->pool, call->memory}, made);
  if (result < 0) return result;
  EpollHandles().Insert(context, made);
  *handle = made.get();
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t kroHttpDestroyEpoll(int32_t context, KroHttpEpollHandle handle) {
  const ContextCall call(context);
  if (!call) return call.error();
  return EpollHandles().Remove(context, handle) ? 0 : kBadArgument;
}

int32_t kroHttpSetEpoll(int32_t id, KroHttpEpollHandle handle, void* user_argument) {
  std::shared_ptr<EpollHandle> found;
  if (const int32_t result = FindHandle(handle, found); result < 0) return result;
  if (frame::KindOf(id) == kRequest) {
    const RequestCall call(id);
    return call ? MoveToHandle(*call, found, user_argument) : call.error();
  }
  return WithSettings(id, When::kIdle, [&](KroHttpSettings& settings) {
    settings.epoll = found;
    settings.epoll_argument = user_argument;
  });
}

int32_t kroHttpUnsetEpoll(int32_t request) {
  const RequestCall call(request);
  return call ? MoveToHandle(*call, nullptr, nullptr) : call.error();
}

int32_t kroHttpGetEpoll(int32_t id, KroHttpEpollHandle* handle, void** user_argument) {
  if (handle == nullptr) return kBadArgument;
  return WithSettings(id, When::kAtOnce, [&](const KroHttpSettings& settings) {
    *handle = settings.epoll.lock().get();
    if (user_argument != nullptr) *user_argument = settings.epoll_argument;
  });
}

int32_t kroHttpWaitRequest(KroHttpEpollHandle handle, KroHttpNBEvent* events, int32_t max_events,
                           int32_t timeout) {
  if (events == nullptr || max_events < 1) return kBadArgument;
  std::shared_ptr<EpollHandle> found;
  if (const int32_t result = FindHandle(handle, found); result < 0) return result;
  return _kroHttpWaitRequest(*found, {events, static_cast<size_t>(max_events)}, timeout);
}

int32_t kroHttpAbortWaitRequest(KroHttpEpollHandle handle) {
  std::shared_ptr<EpollHandle> found;
  const int32_t result = FindHandle(handle, found);
  return result < 0 ? result : found->Abort();
}
