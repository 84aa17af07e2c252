// The HTTP library: HTTP/1.0 and 1.1 requests, plain or over TLS. ../README.md begins with an
// example of a request.
//
// A service creates a context, which has its own memory, cookies, credentials and redirects. In the
// context it creates:
//
//   a template     settings that are chosen once
//   a connection   one server, and a socket that serves one request after another
//   a request      one exchange: send, ask for status and header, read the body
//
// Each of them has an id. A connection begins with a copy of its template's settings and header
// lines, a request with a copy of its connection's (http_settings.h).
//
// Any thread may make any call. The library has no thread of its own: a call returns when its work
// is done or a time-out has passed, unless the request is non-blocking (http_epoll.h).
//
// Negative results are failures; http/http_error.h lists them. Nearly every call can refuse a wrong
// argument (kBadArgument), a thread with less than 16,336 bytes of stack left (kStackTooSmall), and
// a wrong id (kBadId, or kNotInitialized if the id's context has ended).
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

// Does nothing and returns 1: the library is ready from the start of the process.
int32_t kroHttpGlobalInit();

// Does nothing: the library stays ready until the process ends.
void kroHttpGlobalTerm();

// Creates a context with `pool_size` bytes of memory, and returns its number, 1 to 128. Lookups of
// host names take their memory from `net_pool`, a pool of the socket layer. `ssl_context` is a
// context of the SSL library, or 0 if no HTTPS requests will be made. http::WebContexts creates the
// pool and both contexts together.
int32_t kroHttpInit(int32_t net_pool, int32_t ssl_context, uint32_t pool_size);

// Ends the context: deletes its templates, connections, requests and epoll handles, and aborts the
// calls that still run on them.
int32_t kroHttpTerm(int32_t context);

// How much memory a context has, and how much of it is in use, in bytes.
struct KroHttpMemoryPoolStats {
  int32_t poolSize;
  int32_t maxInuseSize;
  int32_t currentInuseSize;
};
int32_t kroHttpGetMemoryPoolStats(int32_t context, KroHttpMemoryPoolStats* stats);

enum KroHttpVersion : int32_t { KRO_HTTP_VERSION_1_0 = 1, KRO_HTTP_VERSION_1_1 = 2 };

// Creates a template and returns its id. The header line "User-Agent" begins with `user_agent`,
// which may be null, and continues with the library's own name. `version` is a KroHttpVersion. If
// `proxy_from_system` is 1, the requests go through the proxy of the console's network settings, if
// there is one.
int32_t kroHttpCreateTemplate(int32_t context, const char* user_agent, int32_t version,
                              int32_t proxy_from_system);

// Deletes the template. The connections that were created from it stay.
int32_t kroHttpDeleteTemplate(int32_t template_id);

// Creates a connection and returns its id. Nothing is sent yet: the first request connects.
// `scheme` is "http" or "https". If `keep_alive` is 0, the socket is closed after each request;
// otherwise it stays open for the next one, if the server agrees.
int32_t kroHttpCreateConnection(int32_t template_id, const char* host, const char* scheme,
                                uint16_t port, int32_t keep_alive);

// Creates a connection as kroHttpCreateConnection does, to the server that `url` names. If the URL
// has a user name and a password, they answer that server's challenges. Its path and query are
// ignored.
int32_t kroHttpCreateConnectionWithURL(int32_t template_id, const char* url, int32_t keep_alive);

// Deletes the connection's id. Requests that were created on it continue, and the socket is closed
// when the last of them is deleted.
int32_t kroHttpDeleteConnection(int32_t connection);

// Creates a request and returns its id. Nothing is sent yet. `method` is one of KroHttpMethods:
// GET, POST, HEAD, PUT, DELETE or TRACE. `content_length` is the size of the body that the caller
// is going to send.
int32_t kroHttpCreateRequest(int32_t connection, int32_t method, const char* path,
                             uint64_t content_length);

// Creates a request as kroHttpCreateRequest does, for the path, query and fragment of `url`. It
// goes to the connection's server, whichever server the URL names. If the URL has a user name and a
// password, they answer the challenges of the connection's server.
int32_t kroHttpCreateRequestWithURL(int32_t connection, int32_t method, const char* url,
                                    uint64_t content_length);

// Creates a request as kroHttpCreateRequest does, with any method, which is given by its name. A
// name that begins with that of a known method is taken for that method: "GETX" creates a GET.
int32_t kroHttpCreateRequest2(int32_t connection, const char* method, const char* path,
                              uint64_t content_length);

// Creates a request as kroHttpCreateRequestWithURL does, with any method, which is given by its
// name. A name that begins with that of a known method is taken for that method: "GETX" creates a
// GET.
int32_t kroHttpCreateRequestWithURL2(int32_t connection, const char* method, const char* url,
                                     uint64_t content_length);

// Deletes the request, from any thread. A call that runs on it is aborted. If the request was sent
// and its response has not been read to the end, the connection's socket is closed.
int32_t kroHttpDeleteRequest(int32_t request);

// Aborts the request, from any thread. The call that runs on it fails with kAborted, or with
// kProxyFailed if it was still connecting through a proxy. If no call is running, the next one
// fails in the same way. Changes nothing if the response has been read to its end.
int32_t kroHttpAbortRequest(int32_t request);

// Does what kroHttpAbortRequest does, and also aborts the socket of the request's connection, even
// if the socket is idle or serves another request.
int32_t kroHttpAbortRequestForce(int32_t request);

// Changes the size of the body that the caller is going to send. Returns kBusy once the first send
// has begun.
int32_t kroHttpSetRequestContentLength(int32_t request, uint64_t length);

// Adds a header line to a template, a connection or a request. `mode` is a KroHttpAddHeaderMode.
int32_t kroHttpAddRequestHeader(int32_t id, const char* name, const char* value, uint32_t mode);

// Adds the header line "name: value" to a template, a connection or a request. `mode` can only be
// KRO_HTTP_HEADER_ADD.
int32_t kroHttpAddRequestHeaderRaw(int32_t id, const char* line, uint32_t mode);

// Removes all header lines of that name from a template, a connection or a request. Returns
// kNotFound if there is none.
int32_t kroHttpRemoveRequestHeader(int32_t id, const char* name);

// Lists the header lines that the request sends, as described for http::_kroHttpGetAllHeader
// (http/header/request_header.h).
int32_t kroHttpRequestGetAllHeaders(int32_t request, KroHttpHeaderItem* items, uint32_t* count,
                                    char* buffer, uint32_t* size);

// Sends the request with `data` as the next piece of its body. A request without a body needs one
// call, with `data` null.
//
// The body is complete when it has its full length, or, if it is sent in chunks, with a call in
// which `size` is 0. That last call also waits for the response's header, answers challenges and
// follows redirects. If this means that the body must be sent again, the whole body must have been
// passed in this one call. Otherwise, the caller gets the challenge or the redirect as the
// response.
//
// If the server refuses the body early and takes no more of it, the caller gets that response. The
// calls that pass the rest of the body then do nothing and return a positive number.
int32_t kroHttpSendRequest(int32_t request, const void* data, uint32_t size);

// Reads the status of the response, 200 for example. Fails with kNoResponseYet before the header
// has come, and with the last error of a request that has failed.
int32_t kroHttpGetStatusCode(int32_t request, int32_t* status);

enum KroHttpContentLengthType : int32_t {
  KRO_HTTP_CONTENTLEN_EXIST = 0,
  KRO_HTTP_CONTENTLEN_NOT_FOUND = 1,  // or a gzip body, whose decoded length isn't known
  KRO_HTTP_CONTENTLEN_CHUNK_ENC = 2,
};

// Stores the length of the response's body in `length`, and a KroHttpContentLengthType in `type`.
// Fails with kNoResponseYet before the first send, and with the last error of a request that has
// failed. From the first send until the header has come, `type` is KRO_HTTP_CONTENTLEN_NOT_FOUND.
int32_t kroHttpGetResponseContentLength(int32_t request, int32_t* type, uint64_t* length);

// Stores a pointer to the response's header in `header`. The text is as it was received, with a NUL
// at its end, which `size` includes. It exists as long as the request. Fails with kNoResponseYet
// before the header has come, and with the last error of a request that has failed.
int32_t kroHttpGetAllResponseHeaders(int32_t request, char** header, uint32_t* size);

// Reads the response's body into `buffer`, and returns the number of bytes. It waits until the
// buffer is full or the body ends; 0 means that the whole body has been read. A gzip body is
// decoded.
//
// If the server closes the connection too early, the bytes that have come are returned first, and
// the next call returns kBadResponse. A blocking call returns any other failure instead of the
// bytes.
int32_t kroHttpReadData(int32_t request, void* buffer, uint32_t size);

// Says whether the response was of any use. If it wasn't, or if none has come, later requests to
// the same host prefer another of its addresses. Nothing happens if the request was never sent.
int32_t kroHttpRateServer(int32_t request, bool useful);

// Says that the response was of use, and lets later requests to the same host prefer this server
// for ten minutes. This is for requests that belong together: while a service replaces its files,
// another server may have other versions of them.
int32_t kroHttpPreferServer(int32_t request);

// Says that the response was a refusal that another server might not have given, because this one's
// data may be out of date. Later requests to the same host prefer another of its addresses, unless
// that one is out of order.
int32_t kroHttpDoubtServer(int32_t request);

// Reads the error that the request has failed with, or 0.
int32_t kroHttpGetLastErrno(int32_t request, int32_t* error);

// The state of a connection, for debugging. Nothing in this process asks for it.
struct KroHttpConnectionStat {
  int32_t reusable;  // 1: no request has the connection, and the server has not closed it
  int32_t aborted;
  int32_t socket;    // -1 if there is none
  int32_t resolver;  // -1 if there is none
};

// The state of a request, for debugging. Nothing in this process asks for it.
struct KroHttpRequestStat {
  int32_t socket;          // -1 if there is none
  int32_t reservedSocket;  // always -1
  int32_t resolver;        // -1 if there is none
};

int32_t kroHttpDbgGetConnectionStat(int32_t connection, KroHttpConnectionStat* stat);
int32_t kroHttpDbgGetRequestStat(int32_t request, KroHttpRequestStat* stat);

// Prints three reports on standard output: kroHttpDbgShowMemoryPoolStat,
// kroHttpDbgShowConnectionStat and kroHttpDbgShowRequestStat. They count only what doesn't belong
// to a context. Everything does, so their numbers are always 0. Nothing in this process calls this
// function.
void kroHttpDbgShowStat();

// Prints that no memory is used outside the contexts.
void kroHttpDbgShowMemoryPoolStat();

// Prints that there are no connections outside the contexts.
void kroHttpDbgShowConnectionStat();

// Prints that there are no requests outside the contexts.
void kroHttpDbgShowRequestStat();

// Does nothing and returns its argument: the library keeps no profile.
int32_t kroHttpDbgEnableProfile(int32_t enable);

// Does nothing and returns 0: the library always prints on standard output.
int32_t kroHttpDbgSetPrintf(int (*print)(const char* format, ...));
