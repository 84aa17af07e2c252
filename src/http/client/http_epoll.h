// Waiting for many non-blocking requests at once; a part of http.h.
//
// A non-blocking request is attached to a handle. Its sends and reads give kWouldBlock where they
// would wait, and are made again, with the same arguments, when a wait has reported the request.
#pragma once

#include <cstdint>

namespace http {
class EpollHandle;
}
using KroHttpEpollHandle = http::EpollHandle*;

enum KroHttpNBEventBit : uint32_t {
  KRO_HTTP_NB_EVENT_IN = 0x1,
  KRO_HTTP_NB_EVENT_OUT = 0x2,
  KRO_HTTP_NB_EVENT_SOCK_ERR = 0x8,
  KRO_HTTP_NB_EVENT_HUP = 0x10,  // the request was aborted
  KRO_HTTP_NB_EVENT_RESOLVED = 0x10000,
  KRO_HTTP_NB_EVENT_RESOLVER_ERR = 0x20000,
};

enum KroHttpNBStatusBit : uint32_t {
  KRO_HTTP_NB_STATUS_RUNNING = 0x1,
  KRO_HTTP_NB_STATUS_RESPONSE = 0x2,
  KRO_HTTP_NB_STATUS_BODY = 0x4,  // there is a body to read
  KRO_HTTP_NB_STATUS_COMPLETE = 0x8,
  KRO_HTTP_NB_STATUS_ERROR = 0x80000000,
};

struct KroHttpNBEvent {
  uint32_t events;
  uint32_t status;
  int32_t id;
  void* userArg;
};

int32_t kroHttpCreateEpoll(int32_t context, KroHttpEpollHandle* handle);
// Waits on it end with a failure. kroHttpTerm destroys the handles that are left.
int32_t kroHttpDestroyEpoll(int32_t context, KroHttpEpollHandle handle);

// Attaches a request, or the requests that will be made of a template or a connection.
int32_t kroHttpSetEpoll(int32_t id, KroHttpEpollHandle handle, void* user_argument);
int32_t kroHttpUnsetEpoll(int32_t request);
// `user_argument` may be null.
int32_t kroHttpGetEpoll(int32_t id, KroHttpEpollHandle* handle, void** user_argument);

// Returns how many records it has written, 0 when the time is over. `timeout` is in microseconds; a
// negative one is no limit.
int32_t kroHttpWaitRequest(KroHttpEpollHandle handle, KroHttpNBEvent* events, int32_t max_events,
                           int32_t timeout);
// From any thread: the running wait ends with a failure, and so do all later ones.
int32_t kroHttpAbortWaitRequest(KroHttpEpollHandle handle);
