/*
 * Lets callers wait for sockets and for bytes that are already buffered. Wait combines the events
 * of the epoll set with the ids in readable_, and gives up the lock while it blocks. SetReadable
 * and Abort change the shared state under that lock, and then use Wake to make a wait look at it.
 * EpollWatch enters one source in a handle and takes it out again; it doesn't keep the handle
 * alive.
 */
#include "http/transport/epoll_handle.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <new>
#include <utility>

#include "http/http_error.h"
#include "net/libnet/epoll.h"
#include "net/libnet/net_error.h"

namespace http {
namespace {

using Clock = std::chrono::steady_clock;

// Rounds up, so that a wait doesn't end just before its deadline: 0.4 microseconds become 1. A
// deadline that has passed gives 0.
int32_t MicrosecondsUntil(Clock::time_point deadline) {
  const auto left = std::chrono::ceil<std::chrono::microseconds>(deadline - Clock::now());
  return static_cast<int32_t>(std::max<int64_t>(left.count(), 0));
}

int32_t WaitInSet(int32_t set, std::span<EpollHandle::Event> events, int32_t timeout) {
  std::array<KroNetEpollEvent, 32> ready;
  // One call reports at most 32 events, even if `events` has more room.
  const auto most = static_cast<int32_t>(std::min(events.size(), ready.size()));
  const int32_t count = kroNetEpollWait(set, ready.data(), most, timeout);
  for (int32_t i = 0; i < count; ++i) {
    events[i] = {static_cast<int32_t>(ready[i].data), ready[i].events};
  }
  return count;
}

}  // namespace

int32_t EpollHandle::Create(std::shared_ptr<std::pmr::memory_resource> memory,
                            std::shared_ptr<EpollHandle>& handle) try {
  net::Socket set(kroNetEpollCreate("KroLibHttp", 0));
  if (!set) return set.get();
  // The handle itself isn't stored in `memory`, because a std::weak_ptr to it may outlive that
  // memory.
  handle.reset(new EpollHandle(std::move(memory), std::move(set)));
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

// memory_ is declared before both lists, so it exists when they take its pointer, and is released
// only after they have freed their nodes.
EpollHandle::EpollHandle(std::shared_ptr<std::pmr::memory_resource> memory, net::Socket set)
    : memory_(std::move(memory)),
      set_(std::move(set)),
      arguments_(memory_.get()),
      readable_(memory_.get()) {}

int32_t EpollHandle::Attach(int32_t id, void* argument) try {
  base::Lock hold(lock_);
  arguments_[id] = argument;
  return 0;
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

void EpollHandle::Detach(int32_t id) {
  base::Lock hold(lock_);
  arguments_.erase(id);
}

std::optional<void*> EpollHandle::ArgumentOf(int32_t id) const {
  base::Lock hold(lock_);
  const auto found = arguments_.find(id);
  // An id attached with a null argument gives an optional that holds null, which differs from an
  // empty one.
  return found == arguments_.end() ? std::nullopt : std::optional(found->second);
}

// Wake ends only one of the waits in the set, which then finds out here what has changed. If the
// handle was aborted, it wakes the next wait.
int32_t EpollHandle::Wait(std::span<Event> events, int32_t timeout) {
  if (events.empty()) return net::kInvalid;
  const auto deadline = Clock::now() + std::chrono::microseconds(timeout);
  base::Lock hold(lock_);
  if (aborted_) return kAborted;
  for (;;) {
    // If buffered bytes are waiting, the sockets are only polled, so that their events are
    // reported in the same call.
    const int32_t time = !readable_.empty() ? 0 : timeout < 0 ? -1 : MicrosecondsUntil(deadline);
    int32_t result;
    // Counted before the lock is released, so that whoever takes the lock next knows that there is
    // a wait to wake.
    ++waits_;
    {
      base::Unlock release(lock_);
      result = WaitInSet(set_.get(), events, time);
    }
    --waits_;
    // Comes before the result is used, so an abort wins over events. This wait is no longer
    // counted, so of three waits the first wakes the second, the second wakes the third, and the
    // third finds none left.
    if (aborted_) {
      Wake();
      return net::kAborted;
    }
    // Without aborted_, the cause is SetReadable, and the next round looks at readable_ again.
    if (result == net::kAborted) continue;
    if (result >= 0) result = static_cast<int32_t>(AddReadable(events, result));
    if (result != 0 || (timeout >= 0 && Clock::now() >= deadline)) return result;
  }
}

size_t EpollHandle::AddReadable(std::span<Event> events, size_t count) {
  const std::span<Event> reported = events.first(count);
  for (const int32_t id : readable_) {
    if (count == events.size()) break;
    // Only events from the set need to be searched, because readable_ holds each id once.
    if (std::ranges::find(reported, id, &Event::id) == reported.end()) {
      events[count++] = {id, KRO_NET_EPOLLIN};
    }
  }
  return count;
}

int32_t EpollHandle::Abort() {
  base::Lock hold(lock_);
  // Only the first Abort wakes a wait; the waits pass it on among themselves.
  return std::exchange(aborted_, true) ? 0 : Wake();
}

int32_t EpollHandle::Wake() { return waits_ > 0 ? kroNetEpollAbort(set_.get(), 1) : 0; }

int32_t EpollHandle::SetReadable(int32_t id, bool readable) try {
  base::Lock hold(lock_);
  if (!readable) {
    readable_.erase(id);
    return 0;
  }
  readable_.insert(id);
  return Wake();
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

int32_t EpollWatch::Set(const std::shared_ptr<EpollHandle>& handle, const Target& target) {
  if (handle == nullptr) return kBadArgument;
  if (handle != handle_.lock() || target.source != target_.source || target.id != target_.id) {
    // Clear also resets target_, so the comparisons below see a new source as one without events,
    // and enter whatever it needs. An unchanged target causes no call at all.
    Clear();
  }

  int32_t result = 0;
  if (target.events != target_.events) {
    const KroNetEpollEvent event = {.events = target.events,
                                    .ident = static_cast<uint32_t>(target.source),
                                    .data = static_cast<uint32_t>(target.id)};
    result = kroNetEpollControl(handle->set_.get(), KRO_NET_EPOLL_CTL_MOD, target.source, &event);
  }
  if (result >= 0 && target.readable != target_.readable) {
    result = handle->SetReadable(target.id, target.readable);
  }
  // Stored even after a failure, because Clear needs the handle and the source to undo a step that
  // has succeeded.
  handle_ = handle;
  target_ = target;
  if (result < 0) Clear();
  return result;
}

void EpollWatch::Clear() {
  // The lock keeps the handle alive during both calls. If the handle is gone, there is nothing to
  // remove.
  if (const std::shared_ptr<EpollHandle> handle = handle_.lock()) {
    kroNetEpollControl(handle->set_.get(), KRO_NET_EPOLL_CTL_DEL, target_.source, nullptr);
    handle->SetReadable(target_.id, false);
  }
  handle_.reset();
  target_ = {};
}

}  // namespace http
