// Waiting for many non-blocking requests at once; a part of http.h. Nothing in this process does
// that, since all its requests are blocking.
//
// A request is made non-blocking with kroHttpSetNonblock and attached to an epoll handle with
// kroHttpSetEpoll. Where a send or a read would have to wait, it returns kWouldBlock instead. The
// caller then waits on the handle (kroHttpWaitRequest) until the request is reported, and makes the
// call again with the same arguments.
#pragma once

#include <cstdint>

namespace http {
class EpollHandle;
}
using KroHttpEpollHandle = http::EpollHandle*;

// What has happened to a request.
enum KroHttpNBEventBit : uint32_t {
  KRO_HTTP_NB_EVENT_IN = 0x1,   // the server has sent something
  KRO_HTTP_NB_EVENT_OUT = 0x2,  // the server can take more
  KRO_HTTP_NB_EVENT_SOCK_ERR = 0x8,
  KRO_HTTP_NB_EVENT_HUP = 0x10,              // the request was aborted
  KRO_HTTP_NB_EVENT_RESOLVED = 0x10000,      // the server's address is known
  KRO_HTTP_NB_EVENT_RESOLVER_ERR = 0x20000,  // the server's address could not be found
};

// How far a request has got.
enum KroHttpNBStatusBit : uint32_t {
  KRO_HTTP_NB_STATUS_RUNNING = 0x1,   // there is no response yet
  KRO_HTTP_NB_STATUS_RESPONSE = 0x2,  // the response's header has come
  KRO_HTTP_NB_STATUS_BODY = 0x4,      // there is a body to read
  KRO_HTTP_NB_STATUS_COMPLETE = 0x8,  // the response has been read to its end
  KRO_HTTP_NB_STATUS_ERROR = 0x80000000,
};

struct KroHttpNBEvent {
  uint32_t events;  // bits of KroHttpNBEventBit
  uint32_t status;  // bits of KroHttpNBStatusBit
  int32_t id;       // of the request
  void* userArg;    // as it was given to kroHttpSetEpoll
};

// Creates a handle, which exists until kroHttpDestroyEpoll or the end of its context.
int32_t kroHttpCreateEpoll(int32_t context, KroHttpEpollHandle* handle);

// Destroys the handle, from any thread. A wait that runs on it ends with a failure.
int32_t kroHttpDestroyEpoll(int32_t context, KroHttpEpollHandle handle);

// Attaches a request to the handle. If `id` is that of a template or a connection, the requests
// that are created from it later will be attached. `user_argument` comes back with each event.
int32_t kroHttpSetEpoll(int32_t id, KroHttpEpollHandle handle, void* user_argument);

// Detaches a request from its handle.
int32_t kroHttpUnsetEpoll(int32_t request);

// Reads the handle that a request is attached to, or null if there is none, and the argument that
// was passed with it. `user_argument` may be null.
int32_t kroHttpGetEpoll(int32_t id, KroHttpEpollHandle* handle, void** user_argument);

// Waits until there is something to do for an attached request. Writes up to `max_events` records
// and returns their number, or 0 if `timeout` has passed. `timeout` is in microseconds; a negative
// one means that there is no limit.
int32_t kroHttpWaitRequest(KroHttpEpollHandle handle, KroHttpNBEvent* events, int32_t max_events,
                           int32_t timeout);

// Ends the wait that runs on the handle with a failure, from any thread. All later waits on it fail
// too.
int32_t kroHttpAbortWaitRequest(KroHttpEpollHandle handle);
