// The settings of templates, connections and requests; a part of http.h.
//
// `id` names a template, a connection or a request, unless a call says otherwise. A change applies
// to that object and to those that are created from it later. A change to a connection waits until
// no request uses the connection; if that takes longer than the connect time-out, the call returns
// kBusy. Flags are 1 or 0.
//
// Callbacks run inside kroHttpSendRequest, on the thread that has called it, and may call functions
// for their own request.
#pragma once

#include <cstdint>

#include "http/auth/auth_types.h"
#include "http/cookie/cookie_types.h"
#include "http/redirect/redirect_types.h"

// Sets how long a name server has to answer the first question for a host's address, in
// microseconds. The time doubles with each retry. The default is 1 s. A time from 1 s to 2 s counts
// as 2 s, with one retry less if there are several. With less than 1 s, every lookup fails; 0 is
// refused.
int32_t kroHttpSetResolveTimeOut(int32_t id, uint32_t timeout);

// Sets how many times the name servers are asked again if they don't answer. 5 times by default; 0
// is refused.
int32_t kroHttpSetResolveRetry(int32_t id, int32_t retries);

// Sets how long a request waits for its server to accept the connection, in microseconds, and
// before that for the end of another request on the same connection. 30 s by default; 0 is refused.
int32_t kroHttpSetConnectTimeOut(int32_t id, uint32_t timeout);

// Sets how long a request waits while the server takes no bytes, in microseconds. 120 s by default;
// 0 is refused.
int32_t kroHttpSetSendTimeOut(int32_t id, uint32_t timeout);

// Sets how long a request waits while the server sends no bytes, in microseconds. 120 s by default;
// 0 is refused.
int32_t kroHttpSetRecvTimeOut(int32_t id, uint32_t timeout);

// Sets how long the whole exchange may take, in microseconds: from the first send to the last byte
// of the body, with everything that happens in between. After that time, it fails with kTimedOut.
// The default is 0, which means that there is no limit.
int32_t kroHttpSetExchangeTimeOut(int32_t id, uint32_t timeout);

// Sets whether requests may only go to servers with TLS; off by default. If this is on, a request
// to any other server, or a redirect to one, fails with kUnknownScheme before anything is sent to
// that server.
int32_t kroHttpSetHttpsOnly(int32_t id, int32_t enabled);

// Sends requests through this proxy if `mode` is 1, and through none if it is 0, whatever the
// console's network settings say. A request uses its connection's setting, not its own. `unused` is
// ignored.
int32_t kroHttpSetProxy(int32_t id, int32_t mode, int32_t unused, const char* host, uint16_t port);

// Sets whether redirects are followed; on by default.
int32_t kroHttpSetAutoRedirect(int32_t id, int32_t enabled);
int32_t kroHttpGetAutoRedirect(int32_t id, int32_t* enabled);

// Sets whether requests use and fill the context's cache of permanent redirects; on by default. An
// Exchange (exchange.h) switches it off.
int32_t kroHttpSetRedirectCacheEnabled(int32_t id, int32_t enabled);

// Sets the function that is asked before each redirect is followed.
int32_t kroHttpSetRedirectCallback(int32_t id, KroHttpRedirectCallback callback, void* argument);

// Sets whether a server's challenges are answered with credentials; on by default. A proxy's
// challenges are always answered.
int32_t kroHttpSetAuthEnabled(int32_t id, int32_t enabled);
int32_t kroHttpGetAuthEnabled(int32_t id, int32_t* enabled);

// Sets the function that is asked for a user name and a password.
int32_t kroHttpSetAuthInfoCallback(int32_t id, KroHttpAuthInfoCallback callback, void* argument);

// Sets whether cookies are sent and stored; on by default.
int32_t kroHttpSetCookieEnabled(int32_t id, int32_t enabled);
int32_t kroHttpGetCookieEnabled(int32_t id, int32_t* enabled);

// Sets the function that is asked before cookies are sent.
int32_t kroHttpSetCookieSendCallback(int32_t id, KroHttpCookieSendCallback callback,
                                     void* argument);

// Sets the function that is asked before a cookie is stored.
int32_t kroHttpSetCookieRecvCallback(int32_t id, KroHttpCookieRecvCallback callback,
                                     void* argument);

// Sets whether calls return kWouldBlock instead of waiting (http_epoll.h); off by default.
int32_t kroHttpSetNonblock(int32_t id, int32_t enabled);
int32_t kroHttpGetNonblock(int32_t id, int32_t* enabled);

// Sets whether a request's body is sent in chunks, so that the caller need not know its length; off
// by default.
int32_t kroHttpSetChunkedTransferEnabled(int32_t id, int32_t enabled);

// Sets whether a response without a header is accepted; off by default. It is treated as a body
// with the status 200.
int32_t kroHttpSetHttp09Enabled(int32_t id, int32_t enabled);

// Sets whether requests ask the server for a gzip body. kroHttpSetDefaultAcceptEncodingGZIPEnabled
// sets the default. A body that comes as gzip is decoded in any case.
int32_t kroHttpSetAcceptEncodingGZIPEnabled(int32_t id, int32_t enabled);
int32_t kroHttpGetAcceptEncodingGZIPEnabled(int32_t id, int32_t* enabled);

// Sets whether the templates that are made from now on, in any context, ask for gzip bodies; off by
// default.
int32_t kroHttpSetDefaultAcceptEncodingGZIPEnabled(int32_t enabled);

// Sets the size of the buffer that a new connection receives with, and of the buffer for gzip bytes
// that a request hasn't decoded yet. 1500 by default, at least 1.
int32_t kroHttpSetRecvBlockSize(int32_t id, int32_t size);

// Limits the size of a response's header. 5000 by default; a negative size means that there is no
// limit.
int32_t kroHttpSetResponseHeaderMaxSize(int32_t id, int32_t size);

// Sets the traffic priority of the socket. If it is negative, which is the default, the socket
// keeps its own. A change to a request applies immediately.
int32_t kroHttpSetPriorityOption(int32_t id, int32_t priority);

// Sets the traffic policy of the socket. If it is negative, which is the default, the socket keeps
// its own. A change to a request applies immediately.
int32_t kroHttpSetPolicyOption(int32_t id, int32_t policy);

// Stores a number for kroHttpGetEpollId. The library makes no use of it.
int32_t kroHttpSetEpollId(int32_t id, int32_t epoll_id, void* unused);
int32_t kroHttpGetEpollId(int32_t id, int32_t* epoll_id, void* unused);

// Stores a number for kroHttpGetIfMode. The library makes no use of it.
int32_t kroHttpSetIfMode(int32_t id, uint8_t mode);
int32_t kroHttpGetIfMode(int32_t id, uint8_t* mode);

// Stores a request's number for kroHttpGetIcmOption. The library makes no use of it.
int32_t kroHttpSetIcmOption(int32_t request, int32_t option);
int32_t kroHttpGetIcmOption(int32_t request, int32_t* option);

using KroHttpSocketCreationCallback = int32_t (*)(int32_t request, int32_t socket, void* argument);

// Always fails with kBadArgument: no object has this setting.
int32_t kroHttpSetSocketCreationCallback(int32_t id, KroHttpSocketCreationCallback callback,
                                         void* argument);
