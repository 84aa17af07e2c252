// The HTTP library: HTTP/1.0 and 1.1 requests, plain or over TLS.
//
// A service makes a context, which has its own memory, cookies, credentials and redirects. In it:
//
//   a template     settings that are chosen once
//   a connection   one server; its socket is kept from request to request, one request at a time
//   a request      one exchange: send, ask for status and header, read the body
//
// Each is named by an id, and begins with a copy of the settings and header lines of the one that
// it is made from (http_settings.h).
//
// Any thread may make any call. The library has no thread of its own; a call blocks its caller up
// to the time-outs, unless the request is non-blocking (http_epoll.h). Results: http/http_error.h.
// A call first checks its own arguments (kBadArgument), then that 16,336 bytes of stack are left
// (kStackTooSmall), then the id (kBadId; kNotInitialized when its context has ended).
#pragma once

#include <cstdint>

#include "http/client/http_caches.h"
#include "http/client/http_epoll.h"
#include "http/client/http_settings.h"
#include "http/client/https.h"
#include "http/header/header_list.h"
#include "http/header/request_header.h"
#include "http/header/response_header.h"
#include "http/http_error.h"
#include "http/uri/uri.h"

// The library is ready from the start of the process to its end, so these change nothing. The
// first returns 1.
int32_t kroHttpGlobalInit();
void kroHttpGlobalTerm();

// Returns the context's number, 1 to 128. Host names are looked up in `net_pool`; `ssl_context` is
// 0 for a context that makes no HTTPS requests.
int32_t kroHttpInit(int32_t net_pool, int32_t ssl_context, uint32_t pool_size);
// Deletes all that is left in the context.
int32_t kroHttpTerm(int32_t context);

struct KroHttpMemoryPoolStats {
  int32_t poolSize;
  int32_t maxInuseSize;
  int32_t currentInuseSize;
};
int32_t kroHttpGetMemoryPoolStats(int32_t context, KroHttpMemoryPoolStats* stats);

enum KroHttpVersion : int32_t { KRO_HTTP_VERSION_1_0 = 1, KRO_HTTP_VERSION_1_1 = 2 };

// `user_agent`, which may be null, comes first in "User-Agent". With `proxy_from_system` 1 each
// request goes through the proxy of the network settings, if they name one.
int32_t kroHttpCreateTemplate(int32_t context, const char* user_agent, int32_t version,
                              int32_t proxy_from_system);
int32_t kroHttpDeleteTemplate(int32_t template_id);

// Nothing is connected before a request is sent. Of a URL, scheme, host, port and credentials
// count.
int32_t kroHttpCreateConnection(int32_t template_id, const char* host, const char* scheme,
                                uint16_t port, int32_t keep_alive);
int32_t kroHttpCreateConnectionWithURL(int32_t template_id, const char* url, int32_t keep_alive);
// Its requests go on; the socket is closed with the last of them.
int32_t kroHttpDeleteConnection(int32_t connection);

// `method` is a KroHttpMethods other than OPTIONS and CONNECT. Of a URL, path, query, fragment and
// credentials count: the request goes to the connection's server, whichever the URL names.
int32_t kroHttpCreateRequest(int32_t connection, int32_t method, const char* path,
                             uint64_t content_length);
int32_t kroHttpCreateRequestWithURL(int32_t connection, int32_t method, const char* url,
                                    uint64_t content_length);
// With any method, by name. A name that begins with that of a known method is that method.
int32_t kroHttpCreateRequest2(int32_t connection, const char* method, const char* path,
                              uint64_t content_length);
int32_t kroHttpCreateRequestWithURL2(int32_t connection, const char* method, const char* url,
                                     uint64_t content_length);
// Calls that run on the request end as after an abort. An exchange that is not over takes its
// socket with it.
int32_t kroHttpDeleteRequest(int32_t request);

// From any thread: unless its exchange is over, the request fails with kAborted, in its running
// call or in the next. Forced, the abort also hits the connection's socket when that is idle or
// serves another request.
int32_t kroHttpAbortRequest(int32_t request);
int32_t kroHttpAbortRequestForce(int32_t request);

// Only before the first send; kBusy afterwards.
int32_t kroHttpSetRequestContentLength(int32_t request, uint64_t length);

// Header lines of a template, a connection or a request. `mode` is a KroHttpAddHeaderMode; a raw
// line, "name: value", can only be added.
int32_t kroHttpAddRequestHeader(int32_t id, const char* name, const char* value, uint32_t mode);
int32_t kroHttpAddRequestHeaderRaw(int32_t id, const char* line, uint32_t mode);
int32_t kroHttpRemoveRequestHeader(int32_t id, const char* name);
// The lines that the request sends: see http::_kroHttpGetAllHeader.
int32_t kroHttpRequestGetAllHeaders(int32_t request, KroHttpHeaderItem* items, uint32_t* count,
                                    char* buffer, uint32_t* size);

// Sends the request with `data`, unless null, as the next piece of its body. Once the body is whole
// (by its length; a chunked one by a call of size 0) the call also waits for the response's header,
// answers challenges and follows redirects. Whatever needs the body a second time happens only if
// all of it came in this one call.
int32_t kroHttpSendRequest(int32_t request, const void* data, uint32_t size);

// These give kNoResponseYet before the response's header has come, and the last error of a request
// that has failed.
int32_t kroHttpGetStatusCode(int32_t request, int32_t* status);
enum KroHttpContentLengthType : int32_t {
  KRO_HTTP_CONTENTLEN_EXIST = 0,
  KRO_HTTP_CONTENTLEN_NOT_FOUND = 1,  // also for a body that is decoded while it is read
  KRO_HTTP_CONTENTLEN_CHUNK_ENC = 2,
};
// From the first send until the header has come, the length is one that was not found.
int32_t kroHttpGetResponseContentLength(int32_t request, int32_t* type, uint64_t* length);
// The header as it came, with a NUL that `size` counts. It lives as long as the request.
int32_t kroHttpGetAllResponseHeaders(int32_t request, char** header, uint32_t* size);
// Fills `buffer` unless the body ends first, and returns the number of bytes: 0 only after a whole
// body. One that the server's close cuts short gives its bytes, then kBadResponse; any other
// failure comes in place of a short read. A gzip body comes decoded.
int32_t kroHttpReadData(int32_t request, void* buffer, uint32_t size);

// What the request has failed with, or 0.
int32_t kroHttpGetLastErrno(int32_t request, int32_t* error);

// For debugging. Sockets and resolvers are -1 where there is none.
struct KroHttpConnectionStat {
  int32_t reusable;  // idle, and the server has not closed it
  int32_t aborted;
  int32_t socket;
  int32_t resolver;
};
struct KroHttpRequestStat {
  int32_t socket;
  int32_t reservedSocket;  // never one
  int32_t resolver;
};
int32_t kroHttpDbgGetConnectionStat(int32_t connection, KroHttpConnectionStat* stat);
int32_t kroHttpDbgGetRequestStat(int32_t request, KroHttpRequestStat* stat);
// These print what belongs to no context, which is nothing.
void kroHttpDbgShowStat();
void kroHttpDbgShowMemoryPoolStat();
void kroHttpDbgShowConnectionStat();
void kroHttpDbgShowRequestStat();
// These do nothing.
int32_t kroHttpDbgEnableProfile(int32_t enable);
int32_t kroHttpDbgSetPrintf(int (*print)(const char* format, ...));
