// Event sets, with which a thread waits for many sockets at once, and resolver ids. A resolver id
// stands for a DNS query. It is a member of an event set, which reports when the server has
// answered or the time is up.
//
// CloseSocket (socket.h) closes event sets and resolver ids, too. Any thread may call the functions
// of this header.
#pragma once

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

enum EventBit : uint32_t {
  kReadable = 0x1,
  kWritable = 0x2,
  kAbortEvent = 0x10,         // the socket or resolver id was aborted; no other bit is set
  kResolverEvent = 0x10000,   // the query's socket has an answer, or is now connected
  kResolverTimeout = 0x20000  // the query's time is up; comes with kResolverEvent
};

struct Event {
  int32_t id;
  uint32_t events;
  uint32_t data;  // what the caller passed when it added the id
};

// Creates an event set and returns its id. When CloseSocket closes the set, waits in it end with
// -kBadDescriptor (or with -kAborted if the set was aborted just before), and CloseSocket returns
// after the last of them.
int32_t OpenEventSet(const char* name);

// Makes a socket or resolver id a member of the set. `events` is what to wait for: kReadable,
// kWritable or both; other bits are ignored. A failed or closed connection is reported with the
// bits that were asked for. A resolver id reports kResolverEvent and kResolverTimeout, whichever
// bits were asked for. If `events` has neither bit, the call succeeds but adds nothing. Returns
// -kExists if the id is a member already.
int32_t AddToEventSet(int32_t set, int32_t id, uint32_t events, uint32_t data);
// Replaces what a member waits for, and its data. Adds the id if it isn't a member. If `events` has
// neither kReadable nor kWritable, the id leaves the set. Returns -kInvalid if there is no such set
// or id.
int32_t ChangeInEventSet(int32_t set, int32_t id, uint32_t events, uint32_t data);
// Removes a member from the set. A socket that is closed leaves its sets without this call. Returns
// -kBadDescriptor if the id isn't a member.
int32_t RemoveFromEventSet(int32_t set, int32_t id);

// Waits until members have something to report, and returns how many events it has written: one for
// each such member, or 0 if the time is up. If a member is still ready, the next wait reports it
// again. If the time-out is negative, there is no time limit. The wait may last up to a millisecond
// too long. Returns -kTimedOut if the thread's WaitLimit (wait_limit.h) has passed.
int32_t WaitForEvents(int32_t set, std::span<Event> events, int64_t timeout_microseconds);

// Ends one wait in the set with -kAborted, even if members are ready: the wait that is under way,
// or else the next one.
int32_t AbortEventSet(int32_t set);
// Cancels the kAbortEvent of a socket or resolver id in all sets that haven't reported it yet. The
// resolver calls this when the aborted query has noticed the abort by itself.
void WithdrawAbortEvent(int32_t id);

// Creates a resolver id. GetSocketInfo shows the first 31 characters of its name.
int32_t OpenResolverId(const char* name);

// Sets the socket that carries a resolver id's query, and how long to wait for the answer. From
// then on the id reports kResolverEvent
//
// - while the socket is readable,
// - once when the socket is connected or the connection has failed,
// - once, together with kResolverTimeout, when the time is up. A time-out of 0 means immediately,
//   and a negative one means never.
//
// This replaces the id's earlier query. When the socket is closed, only the time-out remains. If
// `query_socket` is -1, there is only a time-out from the beginning.
int32_t WatchQuery(int32_t resolver, int32_t query_socket, int64_t timeout_microseconds);

}  // namespace platform
