// Epoll sets: waiting for many sockets and resolvers at once. Results: net_error.h.
#pragma once

#include <cstdint>
#include <span>

#include "platform/clock.h"
#include "platform/net/event_set.h"

// A connection that has failed or was closed shows as readable or writable, whichever was asked.
enum KroNetEpollEventBit : uint32_t {
  KRO_NET_EPOLLIN = platform::kReadable,
  KRO_NET_EPOLLOUT = platform::kWritable,
  KRO_NET_EPOLLERR = 0x8,  // nothing here reports it
  KRO_NET_EPOLLABORT = platform::kAbortEvent,
  KRO_NET_EPOLLDESCID = platform::kResolverEvent,  // the resolver's lookup has ended
  KRO_NET_EPOLLDESCID_TIMEOUT = platform::kResolverTimeout,
};

enum KroNetEpollOperation : int32_t {
  KRO_NET_EPOLL_CTL_ADD = 1,
  KRO_NET_EPOLL_CTL_MOD = 2,  // also adds
  KRO_NET_EPOLL_CTL_DEL = 3,
};

struct KroNetEpollEvent {
  uint32_t events = 0;
  uint32_t reserved = 0;
  uint64_t ident = 0;  // the socket or resolver
  uint64_t data = 0;   // the caller's; only the low 32 bits are kept
};

int32_t kroNetEpollCreate(const char* name, int32_t flags);
// Waits in the set end: with net::kAborted if it was aborted before, else with net::kBadId.
int32_t kroNetEpollDestroy(int32_t set);

// `event` is null for KRO_NET_EPOLL_CTL_DEL, and only then.
int32_t kroNetEpollControl(int32_t set, int32_t operation, int32_t id,
                           const KroNetEpollEvent* event);

// Returns how many records it has written, 0 when the time is over. `timeout` is in microseconds;
// a negative one is no limit. The wait moves the lookups of the set's resolvers on, and reports a
// resolver only when its lookup has ended.
int32_t kroNetEpollWait(int32_t set, KroNetEpollEvent* events, int32_t max_events, int32_t timeout);

// Ends one wait with net::kAborted: the current one, or else the next.
int32_t kroNetEpollAbort(int32_t set, int32_t flags);

namespace net {

// Waits for events of an epoll set until the deadline, which moved time brings nearer. Returns how
// many it has written. It may also return 0 before the deadline, and does so when somebody aborts
// the set.
int32_t AwaitEvents(int32_t set, std::span<KroNetEpollEvent> events, platform::Deadline deadline);

}  // namespace net
