// Epoll sets: waiting for many sockets and resolvers at once. Results: net_error.h.
#pragma once

#include <cstdint>
#include <span>

#include "platform/clock.h"
#include "platform/net/event_set.h"

// What to wait for, and what has happened. A connection that has failed or was closed counts as
// readable and as writable.
enum KroNetEpollEventBit : uint32_t {
  KRO_NET_EPOLLIN = platform::kReadable,
  KRO_NET_EPOLLOUT = platform::kWritable,
  KRO_NET_EPOLLERR = 0x8,                          // never reported
  KRO_NET_EPOLLABORT = platform::kAbortEvent,      // somebody has aborted the socket or resolver
  KRO_NET_EPOLLDESCID = platform::kResolverEvent,  // the resolver's lookup has ended
  KRO_NET_EPOLLDESCID_TIMEOUT = platform::kResolverTimeout,  // the resolver has timed out
};

enum KroNetEpollOperation : int32_t {
  KRO_NET_EPOLL_CTL_ADD = 1,
  KRO_NET_EPOLL_CTL_MOD = 2,  // adds the id if the set doesn't have it
  KRO_NET_EPOLL_CTL_DEL = 3,
};

struct KroNetEpollEvent {
  uint32_t events = 0;
  uint32_t reserved = 0;
  uint64_t ident = 0;  // the id of the socket or resolver
  uint64_t data = 0;   // whatever the caller has stored; only the low 32 bits are kept
};

// Creates an empty epoll set and returns its id. `flags` must be 0.
int32_t kroNetEpollCreate(const char* name, int32_t flags);
// Closes the set. Threads that wait in it return with net::kBadId, or with net::kAborted if the set
// was aborted before.
int32_t kroNetEpollDestroy(int32_t set);

// Adds a socket or resolver to the set, changes what is waited for, or removes it
// (KroNetEpollOperation). `event` is null for KRO_NET_EPOLL_CTL_DEL, and only then.
int32_t kroNetEpollControl(int32_t set, int32_t operation, int32_t id,
                           const KroNetEpollEvent* event);

// Waits until something has happened to a member of the set. Returns how many records it has
// written, or 0 when the time is up. `timeout` is in microseconds; a negative one means no limit.
//
// Lookups of resolvers in the set make progress only during this call. A resolver is reported when
// its lookup has ended.
int32_t kroNetEpollWait(int32_t set, KroNetEpollEvent* events, int32_t max_events, int32_t timeout);

// Ends one kroNetEpollWait with net::kAborted: the one that waits now, or else the next one.
// `flags` is ignored.
int32_t kroNetEpollAbort(int32_t set, int32_t flags);

namespace net {

// Waits for events of an epoll set until the deadline, and notices when a test moves the clock
// towards it (platform::PassTime). Returns how many events it has written. It may return 0 before
// the deadline, and does so when somebody aborts the set.
int32_t AwaitEvents(int32_t set, std::span<KroNetEpollEvent> events, platform::Deadline deadline);

}  // namespace net
