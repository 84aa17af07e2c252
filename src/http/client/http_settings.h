// The settings of templates, connections and requests; a part of http.h.
//
// `id` is of any of the three unless it is named otherwise. A change counts for that object and for
// those made from it later. On a connection it waits for a running exchange to end, at most for the
// connect time-out, and then gives kBusy. Flags are 1 or 0.
#pragma once

#include <cstdint>

#include "http/auth/auth_types.h"
#include "http/cookie/cookie_types.h"
#include "http/redirect/redirect_types.h"

// In microseconds; 0 is refused. At first 1 s with 5 retries, 30 s, 120 s and 120 s. The connect
// time-out is also how long a request waits for a connection that another one has.
int32_t kroHttpSetResolveTimeOut(int32_t id, uint32_t timeout);
int32_t kroHttpSetResolveRetry(int32_t id, int32_t retries);
int32_t kroHttpSetConnectTimeOut(int32_t id, uint32_t timeout);
int32_t kroHttpSetSendTimeOut(int32_t id, uint32_t timeout);
int32_t kroHttpSetRecvTimeOut(int32_t id, uint32_t timeout);

// How long the whole exchange may take, in microseconds: from the first send to the last byte of
// the body, with all that happens in between. It then fails with kTimedOut. 0, as at first, is no
// limit.
int32_t kroHttpSetExchangeTimeOut(int32_t id, uint32_t timeout);

// With 1 nothing is sent to a server without TLS: neither to the first, nor to one that a redirect
// leads to. The request fails with kUnknownScheme instead.
int32_t kroHttpSetHttpsOnly(int32_t id, int32_t enabled);

// With `mode` 1 through this proxy, with 0 through none, whatever the system's settings say. It is
// the connection's setting that counts. `unused` is not kept.
int32_t kroHttpSetProxy(int32_t id, int32_t mode, int32_t unused, const char* host, uint16_t port);

// On at first. Callbacks run inside kroHttpSendRequest, and may make calls for their request.
int32_t kroHttpSetAutoRedirect(int32_t id, int32_t enabled);
int32_t kroHttpGetAutoRedirect(int32_t id, int32_t* enabled);
int32_t kroHttpSetRedirectCallback(int32_t id, KroHttpRedirectCallback callback, void* argument);
int32_t kroHttpSetAuthEnabled(int32_t id, int32_t enabled);
int32_t kroHttpGetAuthEnabled(int32_t id, int32_t* enabled);
int32_t kroHttpSetAuthInfoCallback(int32_t id, KroHttpAuthInfoCallback callback, void* argument);
int32_t kroHttpSetCookieEnabled(int32_t id, int32_t enabled);
int32_t kroHttpGetCookieEnabled(int32_t id, int32_t* enabled);
int32_t kroHttpSetCookieSendCallback(int32_t id, KroHttpCookieSendCallback callback,
                                     void* argument);
int32_t kroHttpSetCookieRecvCallback(int32_t id, KroHttpCookieRecvCallback callback,
                                     void* argument);

// Off at first.
int32_t kroHttpSetNonblock(int32_t id, int32_t enabled);
int32_t kroHttpGetNonblock(int32_t id, int32_t* enabled);
int32_t kroHttpSetChunkedTransferEnabled(int32_t id, int32_t enabled);
// A response without a header is a body with the status 200.
int32_t kroHttpSetHttp09Enabled(int32_t id, int32_t enabled);
// Only whether requests ask for gzip: what comes so is always decoded.
int32_t kroHttpSetAcceptEncodingGZIPEnabled(int32_t id, int32_t enabled);
int32_t kroHttpGetAcceptEncodingGZIPEnabled(int32_t id, int32_t* enabled);
// For the templates that are made from now on, in any context.
int32_t kroHttpSetDefaultAcceptEncodingGZIPEnabled(int32_t enabled);

// The size of a new connection's receive buffer and of a request's input for the gzip decoder: 1500
// at first, at least 1.
int32_t kroHttpSetRecvBlockSize(int32_t id, int32_t size);
// 5000 at first; a negative size is no limit.
int32_t kroHttpSetResponseHeaderMaxSize(int32_t id, int32_t size);

// Options of the socket; negative: none. A request's reach its socket at once.
int32_t kroHttpSetPriorityOption(int32_t id, int32_t priority);
int32_t kroHttpSetPolicyOption(int32_t id, int32_t policy);

// These are only kept.
int32_t kroHttpSetEpollId(int32_t id, int32_t epoll_id, void* unused);
int32_t kroHttpGetEpollId(int32_t id, int32_t* epoll_id, void* unused);
int32_t kroHttpSetIfMode(int32_t id, uint8_t mode);
int32_t kroHttpGetIfMode(int32_t id, uint8_t* mode);
int32_t kroHttpSetIcmOption(int32_t request, int32_t option);
int32_t kroHttpGetIcmOption(int32_t request, int32_t* option);

// Always kBadArgument.
using KroHttpSocketCreationCallback = int32_t (*)(int32_t request, int32_t socket, void* argument);
int32_t kroHttpSetSocketCreationCallback(int32_t id, KroHttpSocketCreationCallback callback,
                                         void* argument);
