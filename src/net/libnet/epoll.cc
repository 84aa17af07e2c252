#include "net/libnet/epoll.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <optional>

#include "net/libnet/clock.h"
#include "net/libnet/guard.h"
#include "net/libnet/resolver/resolver.h"
#include "net/libnet/socket.h"
#include "platform/wait.h"

using namespace net;

namespace {

// If more ids are ready, the next wait reports the others.
constexpr size_t kMostEventsAtOnce = 128;

// Writes the events that concern the caller, and returns how many. The others belong to lookups
// that are still running.
int32_t Deliver(std::span<const platform::Event> ready, std::span<KroNetEpollEvent> records) {
  int32_t count = 0;
  for (const platform::Event& event : ready) {
    const KroNetEpollEvent record = {
        .events = event.events, .ident = static_cast<uint32_t>(event.id), .data = event.data};
    const bool lookup_goes_on =
        (record.events & KRO_NET_EPOLLDESCID) != 0 && libnet_resolver_descriptor_cb(record);
    if (!lookup_goes_on) records[count++] = record;
  }
  return count;
}

int32_t libnet_epoll_wait(int32_t set, std::span<KroNetEpollEvent> records, int64_t timeout) {
  std::ranges::fill(records, KroNetEpollEvent());
  std::array<platform::Event, kMostEventsAtOnce> events;
  const auto room = std::span(events).first(std::min(records.size(), events.size()));
  const int64_t deadline = timeout > 0 ? MonotonicTime() + timeout : 0;
  for (;;) {
    const int32_t ready = platform::WaitForEvents(set, room, timeout);
    if (ready <= 0) return FromPlatform(ready);
    const int32_t count = Deliver(room.first(ready), records);
    if (count > 0) return count;
    if (timeout > 0) timeout = std::max<int64_t>(deadline - MonotonicTime(), 0);
    if (timeout == 0) return 0;
  }
}

}  // namespace

int32_t kroNetEpollCreate(const char* name, int32_t flags) {
  return Guarded([=] {
    if (name == nullptr || flags != 0) return kInvalid;
    return platform::OpenEventSet(name);
  });
}

int32_t kroNetEpollDestroy(int32_t set) { return kroNetSocketClose(set); }

int32_t kroNetEpollControl(int32_t set, int32_t operation, int32_t id,
                           const KroNetEpollEvent* event) {
  return Guarded([=] {
    if (operation == KRO_NET_EPOLL_CTL_DEL) {
      return event != nullptr ? kInvalid : platform::RemoveFromEventSet(set, id);
    }
    if (event == nullptr || event->events == 0) return kInvalid;
    const auto data = static_cast<uint32_t>(event->data);
    switch (operation) {
      case KRO_NET_EPOLL_CTL_ADD:
        return platform::AddToEventSet(set, id, event->events, data);
      case KRO_NET_EPOLL_CTL_MOD:
        return platform::ChangeInEventSet(set, id, event->events, data);
      default:
        return kInvalid;
    }
  });
}

int32_t kroNetEpollWait(int32_t set, KroNetEpollEvent* events, int32_t max_events,
                        int32_t timeout) {
  return Guarded([=] {
    if (events == nullptr || max_events <= 0) return kInvalid;
    return libnet_epoll_wait(set, {events, static_cast<size_t>(max_events)}, timeout);
  });
}

int32_t kroNetEpollAbort(int32_t set, int32_t) {
  return Guarded([=] { return platform::AbortEventSet(set); });
}

int32_t net::AwaitEvents(int32_t set, std::span<KroNetEpollEvent> events,
                         platform::Deadline deadline) {
  std::optional<platform::WhenTimePasses> look_again;
  int32_t timeout = -1;
  if (deadline != platform::kNever) {
    look_again.emplace(deadline, [set] { kroNetEpollAbort(set, 0); });
    const auto left = std::chrono::ceil<std::chrono::microseconds>(deadline - platform::Now());
    timeout = static_cast<int32_t>(std::clamp<int64_t>(left.count(), 0, INT32_MAX));
  }
  const int32_t result =
      kroNetEpollWait(set, events.data(), static_cast<int32_t>(events.size()), timeout);
  return result == kAborted ? 0 : result;
}
