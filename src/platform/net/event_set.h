// Event sets: waiting for many sockets at once; and resolver ids, which wait in such a set for the
// answer to a query. CloseSocket closes both, AbortSocket and GetSocketInfo (socket.h) know them.
// All calls are safe from any thread.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

enum EventBit : uint32_t {
  kReadable = 0x1,
  kWritable = 0x2,
  kAbortEvent = 0x10,         // the socket or resolver id was aborted; comes alone
  kResolverEvent = 0x10000,   // the query's socket has an answer, or its connection now stands
  kResolverTimeout = 0x20000  // the query's time is over; comes with kResolverEvent
};

struct Event {
  int32_t id;
  uint32_t events;
  uint32_t data;  // the caller's, from the call that added the id
};

// Closing a set ends the waits in it, with -kAborted if it was aborted before, and returns when the
// last has left.
int32_t OpenEventSet(const char* name);

// Of `events` only kReadable and kWritable count: the directions to wait for. A failed or closed
// connection is reported in each of them. With neither, the id doesn't become a member. A resolver
// id reports its own two events if it was added with any direction.
//
// Add: -kExists for a member. Change: adds what isn't a member; -kInvalid for what is no open id.
// Remove: -kBadDescriptor for what isn't a member. A closed socket leaves its sets by itself.
int32_t AddToEventSet(int32_t set, int32_t id, uint32_t events, uint32_t data);
int32_t ChangeInEventSet(int32_t set, int32_t id, uint32_t events, uint32_t data);
int32_t RemoveFromEventSet(int32_t set, int32_t id);

// Returns how many events it has written: at most one for each id, none when the time is over.
// What stays true is reported again by the next wait. A negative time-out is no limit; -kTimedOut
// is for the thread's own limit (wait_limit.h). Waits may last up to a millisecond longer than
// asked for.
int32_t WaitForEvents(int32_t set, std::span<Event> events, int64_t timeout_microseconds);

// Ends one wait with -kAborted, whatever is ready: the current one, or else the next.
int32_t AbortEventSet(int32_t set);
// No set reports an abort of this id that it has not reported yet.
void WithdrawAbortEvent(int32_t id);

// A resolver id. Of the name 31 characters count.
int32_t OpenResolverId(const char* name);

// From now on the id reports kResolverEvent while `query_socket` is readable, once when its
// connection stands or has failed, and once, together with kResolverTimeout, when the time is over:
// at once for 0, never if it is negative. Replaces the query before; closing the query's socket
// ends it, but not its time. With -1 for the socket there is only the time.
int32_t WatchQuery(int32_t resolver, int32_t query_socket, int64_t timeout_microseconds);

}  // namespace platform
