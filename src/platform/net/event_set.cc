#include "platform/net/event_set.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>

#include <algorithm>
#include <array>
#include <chrono>
#include <climits>
#include <map>
#include <utility>

#include "platform/net/resolver_id.h"
#include "platform/net/socket_table.h"
#include "platform/net/wait_limit.h"

namespace platform {
namespace {

using RealClock = std::chrono::steady_clock;

// What we need to know about a member when it is ready. Linux's epoll set keeps 64 bits for each of
// its members, and all of this fits there, so a wait doesn't have to look anything up. The lower
// half is the caller's data, the upper half has the other fields.
constexpr uint32_t kIdBits = 29;
constexpr uint32_t kResolverMark = 1u << 31;

struct Tag {
  int32_t id = 0;
  uint32_t directions = 0;
  bool resolver = false;
  uint32_t data = 0;
};

uint64_t Encode(const Tag& tag) {
  const uint32_t high = static_cast<uint32_t>(tag.id) | tag.directions << kIdBits |
                        (tag.resolver ? kResolverMark : 0);
  return uint64_t{high} << 32 | tag.data;
}

Tag Decode(uint64_t word) {
  const auto high = static_cast<uint32_t>(word >> 32);
  return {.id = static_cast<int32_t>(high & ((1u << kIdBits) - 1)),
          .directions = high >> kIdBits & (kReadable | kWritable),
          .resolver = (high & kResolverMark) != 0,
          .data = static_cast<uint32_t>(word)};
}

uint32_t EventsOf(uint32_t host_events, uint32_t directions) {
  uint32_t events = 0;
  if ((host_events & EPOLLIN) != 0) events |= kReadable;
  if ((host_events & EPOLLOUT) != 0) events |= kWritable;
  if ((host_events & (EPOLLERR | EPOLLHUP)) != 0) events |= directions;
  return events;
}

class EventSet : public SocketWatcher {
 public:
  EventSet(int32_t id, base::Descriptor wake) : id_(id), wake_(std::move(wake)) {}

  // Lets other threads end a wait. Must be called once, before the first wait.
  int32_t ListenForWakes() {
    // The set's own id stands for the wake descriptor.
    epoll_event event = {EPOLLIN, {.u64 = Encode({.id = id_})}};
    return ResultOf(epoll_ctl(id_, EPOLL_CTL_ADD, wake_.get(), &event));
  }

  void OnClose(int32_t socket) override { Remove(socket); }

  bool OnAbort(int32_t socket) override {
    if (!members_.contains(socket)) return false;
    if (std::ranges::find(aborted_members_, socket) == aborted_members_.end()) {
      aborted_members_.push_back(socket);
    }
    Wake();
    return true;
  }

  void OnAbortWithdrawn(int32_t socket) override {
    std::erase(aborted_members_, socket);
    RestWake();
  }

  int32_t OnActive(int32_t socket) override {
    const auto member = members_.find(socket);
    return member == members_.end() ? 0 : Listen(member->second);
  }

  bool Contains(int32_t id) const { return members_.contains(id); }

  int32_t Add(int32_t id, const Socket& socket, uint32_t events, uint32_t data) {
    const uint32_t directions = events & (kReadable | kWritable);
    if (directions == 0) return 0;
    // This keeps an abort from failing for lack of memory.
    aborted_members_.reserve(members_.size() + 1);
    const Tag member = {.id = id,
                        .directions = directions,
                        .resolver = socket.kind == SocketKind::kResolver,
                        .data = data};
    members_.emplace(id, member);
    const int32_t result = socket.idle ? 0 : Listen(member);
    if (result != 0) {
      members_.erase(id);
      return result;
    }
    if (socket.aborted_for_good) OnAbort(id);
    return 0;
  }

  bool Remove(int32_t id) {
    if (members_.erase(id) == 0) return false;
    std::erase(aborted_members_, id);
    epoll_ctl(id_, EPOLL_CTL_DEL, id, nullptr);
    return true;
  }

  void Abort() {
    aborted_ = true;
    Wake();
  }

  int wake() const { return wake_.get(); }
  bool aborted() const { return aborted_; }

  // Returns -kAborted if the set was aborted. Otherwise writes a kAbortEvent for each aborted
  // member for which there is room, and returns how many it has written.
  int32_t TakeAborts(std::span<Event> events) {
    if (std::exchange(aborted_, false)) {
      RestWake();
      return -kAborted;
    }
    size_t count = 0;
    while (count < events.size() && !aborted_members_.empty()) {
      const int32_t id = aborted_members_.back();
      std::erase(aborted_members_, id);
      events[count++] = {id, kAbortEvent, members_.at(id).data};
    }
    RestWake();
    return static_cast<int32_t>(count);
  }

 private:
  int32_t Listen(const Tag& member) {
    epoll_event event = {0, {.u64 = Encode(member)}};
    if ((member.directions & kReadable) != 0 || member.resolver) event.events |= EPOLLIN;
    if ((member.directions & kWritable) != 0 && !member.resolver) event.events |= EPOLLOUT;
    return ResultOf(epoll_ctl(id_, EPOLL_CTL_ADD, member.id, &event));
  }

  void Wake() {
    if (!std::exchange(woken_, true)) eventfd_write(wake_.get(), 1);
  }

  void RestWake() {
    if (aborted_ || !aborted_members_.empty()) return;
    eventfd_t unused;
    if (std::exchange(woken_, false)) eventfd_read(wake_.get(), &unused);
  }

  const int32_t id_;
  // Readable while an abort hasn't been reported, and permanently once the set is being closed.
  const base::Descriptor wake_;
  bool woken_ = false;
  bool aborted_ = false;
  std::vector<int32_t> aborted_members_;
  std::map<int32_t, Tag> members_;
};

EventSet* FindSet(SocketTable& table, int32_t id) REQUIRES(table.lock) {
  const Socket* const socket = table.Find(id);
  if (socket == nullptr || socket->kind != SocketKind::kEventSet) return nullptr;
  return static_cast<EventSet*>(socket->watcher.get());
}

// Returns the time until the deadline as epoll_wait takes it: in milliseconds, rounded up.
int HostTimeout(RealClock::time_point deadline) {
  if (deadline == RealClock::time_point::max()) return -1;
  const auto left = std::chrono::ceil<std::chrono::milliseconds>(deadline - RealClock::now());
  return static_cast<int>(std::clamp<int64_t>(left.count(), 0, INT_MAX));
}

// Makes one call of epoll_wait, during which the set can't be closed. Shortens `ready` to what the
// call has written. Returns a negative error number, or how many aborted members it has put into
// `events`.
int32_t WaitOnce(int32_t id, int timeout, std::span<epoll_event>* ready, std::span<Event> events) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  EventSet* const set = FindSet(table, id);
  if (set == nullptr) return -kBadDescriptor;
  Socket* const socket = table.Find(id);
  Socket::Waiter waiter{.wake = set->wake(), .sends = false};
  socket->waiters.push_back(&waiter);
  int32_t count;
  {
    base::Unlock release(table.lock);
    count = ResultOf(epoll_wait(id, ready->data(), static_cast<int>(ready->size()), timeout));
  }
  table.Leave(socket, &waiter);
  if (socket->closing) return set->aborted() ? -kAborted : -kBadDescriptor;
  if (count < 0 && count != -kInterrupted) return count;
  *ready = ready->first(std::max(count, 0));
  return set->TakeAborts(events);
}

// `events` already begins with `aborted` events, for members that were aborted. Adds the events
// that Linux has reported, as far as there is room. The next wait reports the rest again. Returns
// how many events there are.
int32_t Report(int32_t set, std::span<const epoll_event> ready, std::span<Event> events,
               size_t aborted) {
  size_t count = aborted;
  for (const epoll_event& event : ready) {
    if (count == events.size()) break;
    const Tag tag = Decode(event.data.u64);
    const auto has_come = [&tag](const Event& earlier) { return earlier.id == tag.id; };
    if (tag.id == set || std::ranges::any_of(events.first(aborted), has_come)) continue;
    const uint32_t bits =
        tag.resolver ? TakeResolverEvents(tag.id) : EventsOf(event.events, tag.directions);
    if (bits != 0) events[count++] = {tag.id, bits, tag.data};
  }
  return static_cast<int32_t>(count);
}

}  // namespace

int32_t OpenEventSet(const char* name) {
  base::Descriptor set(epoll_create1(EPOLL_CLOEXEC));
  if (!set) return ResultOf(-1);
  base::Descriptor wake(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK));
  if (!wake) return ResultOf(-1);
  auto watcher = std::make_unique<EventSet>(set.get(), std::move(wake));
  if (const int32_t result = watcher->ListenForWakes(); result < 0) return result;
  return SocketTable::Get().Add(
      std::move(set), {.kind = SocketKind::kEventSet, .name = name, .watcher = std::move(watcher)});
}

int32_t AddToEventSet(int32_t set, int32_t id, uint32_t events, uint32_t data) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  EventSet* const known = FindSet(table, set);
  const Socket* const socket = table.Find(id);
  if (known == nullptr || socket == nullptr) return -kBadDescriptor;
  return known->Contains(id) ? -kExists : known->Add(id, *socket, events, data);
}

int32_t ChangeInEventSet(int32_t set, int32_t id, uint32_t events, uint32_t data) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  EventSet* const known = FindSet(table, set);
  const Socket* const socket = table.Find(id);
  if (known == nullptr || socket == nullptr) return -kInvalid;
  known->Remove(id);
  return known->Add(id, *socket, events, data);
}

int32_t RemoveFromEventSet(int32_t set, int32_t id) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  EventSet* const known = FindSet(table, set);
  return known != nullptr && known->Remove(id) ? 0 : -kBadDescriptor;
}

int32_t WaitForEvents(int32_t set, std::span<Event> events, int64_t timeout_microseconds) {
  if (events.empty()) return -kInvalid;
  const auto deadline = timeout_microseconds < 0
                            ? RealClock::time_point::max()
                            : RealClock::now() + std::chrono::microseconds(timeout_microseconds);
  std::array<epoll_event, 64> room;
  for (;;) {
    if (WaitLimit::HasPassed()) return -kTimedOut;
    auto ready = std::span(room).first(std::min(events.size(), room.size()));
    const int32_t timeout = HostTimeout(std::min(deadline, WaitLimit::InRealTime()));
    const int32_t aborted = WaitOnce(set, timeout, &ready, events);
    if (aborted < 0) return aborted;
    const int32_t reported = Report(set, ready, events, aborted);
    if (reported != 0 || (ready.empty() && RealClock::now() >= deadline)) return reported;
  }
}

void WithdrawAbortEvent(int32_t id) { SocketTable::Get().WithdrawAbort(id); }

int32_t AbortEventSet(int32_t set) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  EventSet* const known = FindSet(table, set);
  if (known == nullptr) return -kBadDescriptor;
  known->Abort();
  return 0;
}

}  // namespace platform
