// A WebSocket client (RFC 6455), over TCP or TLS. Results: websocket_error.h.
//
// A connection is opened, given its request headers, connected once, used and closed. The library
// has no thread: every call blocks on its caller's. One thread may send while another receives, and
// any may abort or close at any moment; a connection ends with the last call that uses it.
#pragma once

#include <cstdint>

#include "yn/websocket/websocket_error.h"
#include "yn/ynext/memory/allocator.h"

// From 1 up; 0 is none.
using KroYnWebSocketHandle = int32_t;

// Every other value is plain TCP too.
enum KroYnWebSocketScheme : int32_t {
  KRO_YN_WEBSOCKET_SCHEME_WS = 1,
  KRO_YN_WEBSOCKET_SCHEME_WSS = 2,
};

enum KroYnWebSocketMessageType : int32_t {
  KRO_YN_WEBSOCKET_MESSAGE_NONE = 0,
  KRO_YN_WEBSOCKET_MESSAGE_TEXT = 1,
  KRO_YN_WEBSOCKET_MESSAGE_BINARY = 2,
  KRO_YN_WEBSOCKET_MESSAGE_CLOSE = 3,  // for kroYnWebSocketParseCloseMessage
};

// All is copied; of the texts as many characters as their comments say.
struct KroYnWebSocketOpenParam {
  KroYnAllocator allocator = {};  // realloc may be null
  int32_t netMemId = 0;           // a pool of the socket layer, for the name lookup
  int32_t sslCtxId = 0;
  int32_t scheme = KRO_YN_WEBSOCKET_SCHEME_WS;
  const char* host = nullptr;  // 128
  int32_t port = 0;
  const char* path = nullptr;  // 256
  int32_t certVerify = 1;
  uint32_t recvBufferSize = 0;     // holds a message and a frame's header; 0 is 8192
  const char* protocol = nullptr;  // 64; may be null or empty
  const char* origin = nullptr;    // 256; likewise
  // From ping to ping, while somebody receives; 0 for none. When nothing at all comes from one ping
  // to the next, the connection counts as lost.
  int32_t pingIntervalUsec = 0;
};

int32_t kroYnWebSocketOpenConnection(const KroYnWebSocketOpenParam* param,
                                     KroYnWebSocketHandle* handle);
// Aborts it, and sends no close message.
int32_t kroYnWebSocketCloseConnection(KroYnWebSocketHandle handle);
// For good: calls that wait end with net::kAborted, later ones with KRO_YN_WEBSOCKET_ERROR_ABORTED.
int32_t kroYnWebSocketAbort(KroYnWebSocketHandle handle);

// Further lines of the handshake's request, in their order. No name or value is empty. Set takes up
// to 32 in place of all, and leaves none if it fails on one; Add stops at 31. Remove takes the
// first of that name, in that case.
int32_t kroYnWebSocketSetHttpRequestHeader(KroYnWebSocketHandle handle, uint32_t count,
                                           const char* const* names, const char* const* values);
int32_t kroYnWebSocketClearHttpRequestHeader(KroYnWebSocketHandle handle);
int32_t kroYnWebSocketAddHttpRequestHeader(KroYnWebSocketHandle handle, const char* name,
                                           uint32_t name_length, const char* value,
                                           uint32_t value_length);
int32_t kroYnWebSocketRemoveHttpRequestHeader(KroYnWebSocketHandle handle, const char* name,
                                              uint32_t name_length);

// In microseconds. 0, as at first, is the resolver's default, and no limit for a send's waits.
int32_t kroYnWebSocketSetTimeout(KroYnWebSocketHandle handle, int32_t resolver_retries,
                                 int32_t resolver_timeout, int32_t ignored, int32_t send_timeout);

// Name lookup, TCP, TLS and the handshake; only the first has a time limit, and only after its
// failure may the call be repeated. A refused certificate gives -1.
int32_t kroYnWebSocketConnect(KroYnWebSocketHandle handle);

// The calls below need a connection that stands.

// As kroHttpParseResponseHeader, in the handshake's answer. The value stays until the close.
int32_t kroYnWebSocketGetHttpResponseHeader(KroYnWebSocketHandle handle, const char* name,
                                            const char** value, uint32_t* length);

// Each sends one whole frame and returns its size. Data has at most 125 bytes; a text ends at its
// NUL at the latest. Once a frame has been cut short by a failure, every send gives that failure.
int32_t kroYnWebSocketSendDataMessage(KroYnWebSocketHandle handle, const void* data, uint32_t size);
int32_t kroYnWebSocketSendTextMessage(KroYnWebSocketHandle handle, const char* text,
                                      uint32_t max_length);
// Sends a close message without a status. Receiving goes on, for the server's own.
int32_t kroYnWebSocketShutdown(KroYnWebSocketHandle handle);

// Waits for the next whole message; meanwhile it answers pings and sends its own. A text gets a NUL
// if there is room for one.
int32_t kroYnWebSocketRecvMessage(KroYnWebSocketHandle handle, uint32_t size, void* buffer,
                                  KroYnWebSocketMessageType* type, uint32_t* length);

// What the message doesn't have is 0 or null. The reason lies in `data`.
int32_t kroYnWebSocketParseCloseMessage(const void* data, uint32_t length, uint16_t* status,
                                        const char** reason, uint32_t* reason_length);
