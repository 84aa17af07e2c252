// A WebSocket client (RFC 6455), over TCP or TLS. websocket_error.h has its result codes.
//
// A connection is opened, given its request headers, connected once, used and closed. The library
// has no thread of its own: every call does its work, and waits, on the thread that makes it. One
// thread may send while another receives. Any thread may abort or close a connection at any moment;
// the connection is freed when the last call that uses it returns.
#pragma once

#include <cstdint>

#include "yn/websocket/websocket_error.h"
#include "yn/ynext/memory/allocator.h"

// Names a connection. Handles are positive, and 0 stands for no connection.
using KroYnWebSocketHandle = int32_t;

// How to connect. Any other value means plain TCP, as WS does.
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

// Describes a connection. Everything in it is copied when the connection is opened. A text that is
// longer than the comment beside it allows is cut.
struct KroYnWebSocketOpenParam {
  KroYnAllocator allocator = {};  // `realloc` may be null
  int32_t netMemId = 0;           // a pool of the socket layer, for the name lookup
  int32_t sslCtxId = 0;
  int32_t scheme = KRO_YN_WEBSOCKET_SCHEME_WS;
  const char* host = nullptr;  // up to 128 characters
  int32_t port = 0;
  const char* path = nullptr;  // up to 256 characters
  int32_t certVerify = 1;      // 0: accept any certificate
  // The buffer must have room for the longest message and the header of a frame. 0 stands for 8192.
  uint32_t recvBufferSize = 0;
  const char* protocol = nullptr;  // up to 64 characters; may be null or empty
  const char* origin = nullptr;    // up to 256 characters; may be null or empty
  // The time from one ping to the next; 0 for no pings. They are sent while a thread waits for a
  // message. If nothing at all comes from the server between two pings, the connection counts as
  // lost.
  int32_t pingIntervalUsec = 0;
};

// Creates a connection object. Nothing is sent yet.
int32_t kroYnWebSocketOpenConnection(const KroYnWebSocketOpenParam* param,
                                     KroYnWebSocketHandle* handle);
// Aborts the connection and frees it. It sends no close message.
int32_t kroYnWebSocketCloseConnection(KroYnWebSocketHandle handle);
// Aborts the connection for good. Calls that wait end with net::kAborted, and later calls fail with
// KRO_YN_WEBSOCKET_ERROR_ABORTED.
int32_t kroYnWebSocketAbort(KroYnWebSocketHandle handle);

// ---- The caller's own header lines for the handshake's request
//
// They are sent in the order in which they were added. Neither a name nor a value may be empty.

// Replaces all lines with `count` others, at most 32. If one of them is refused, there are no lines
// afterwards.
int32_t kroYnWebSocketSetHttpRequestHeader(KroYnWebSocketHandle handle, uint32_t count,
                                           const char* const* names, const char* const* values);
int32_t kroYnWebSocketClearHttpRequestHeader(KroYnWebSocketHandle handle);
// Adds a line, unless there are 31 already.
int32_t kroYnWebSocketAddHttpRequestHeader(KroYnWebSocketHandle handle, const char* name,
                                           uint32_t name_length, const char* value,
                                           uint32_t value_length);
// Removes the first line with that name. Upper and lower case matter.
int32_t kroYnWebSocketRemoveHttpRequestHeader(KroYnWebSocketHandle handle, const char* name,
                                              uint32_t name_length);

// ---- The connection

// Sets time limits in microseconds. All are 0 at first. For the resolver, 0 stands for its default;
// for a send, it means that the call may wait without limit.
int32_t kroYnWebSocketSetTimeout(KroYnWebSocketHandle handle, int32_t resolver_retries,
                                 int32_t resolver_timeout, int32_t ignored, int32_t send_timeout);

// Looks up the host's name, connects, and performs the TLS and the WebSocket handshake. After the
// lookup, the call may wait for the server without limit. If the lookup fails, the call may be
// repeated; after any other failure the connection can't be used any more. If the certificate is
// refused, the result is -1.
int32_t kroYnWebSocketConnect(KroYnWebSocketHandle handle);
// Reads the status of the answer to the handshake, if kroYnWebSocketConnect has returned
// KRO_YN_WEBSOCKET_ERROR_STATUS. Only the thread that has made that call may make this one.
int32_t kroYnWebSocketGetHttpResponseStatus(KroYnWebSocketHandle handle, int32_t* status);

// Makes later connections to the same host prefer another of its addresses. Call this if the server
// accepts the connection but turns out to be of no use. Only the thread that has connected may do
// so.
int32_t kroYnWebSocketAvoidServer(KroYnWebSocketHandle handle);

// ---- Calls for a connection that is connected
//
// For any other connection, they return KRO_YN_WEBSOCKET_ERROR_INVALID_STATE.

// Finds a line in the header of the server's answer to the handshake, as kroHttpParseResponseHeader
// does. The value stays valid until the connection is closed.
int32_t kroYnWebSocketGetHttpResponseHeader(KroYnWebSocketHandle handle, const char* name,
                                            const char** value, uint32_t* length);

// Sends up to 125 bytes as one binary message, and returns the size of its frame. If a send fails
// in the middle of a frame, all later ones return the same failure.
int32_t kroYnWebSocketSendDataMessage(KroYnWebSocketHandle handle, const void* data, uint32_t size);
// Sends a text as one message, up to its NUL or `max_length` bytes, and returns the size of its
// frame. If a send fails in the middle of a frame, all later ones return the same failure.
int32_t kroYnWebSocketSendTextMessage(KroYnWebSocketHandle handle, const char* text,
                                      uint32_t max_length);
// Sends a close message without a status. The connection can still receive the server's own close
// message.
int32_t kroYnWebSocketShutdown(KroYnWebSocketHandle handle);

// Waits for the next whole message. While it waits, it answers the server's pings and sends its
// own. A text gets a NUL at its end if there is room for one.
int32_t kroYnWebSocketRecvMessage(KroYnWebSocketHandle handle, uint32_t size, void* buffer,
                                  KroYnWebSocketMessageType* type, uint32_t* length);

// Reads the status and the reason from a close message. Each is 0 or null if the message has none.
// The reason is a part of `data` and has no NUL.
int32_t kroYnWebSocketParseCloseMessage(const void* data, uint32_t length, uint16_t* status,
                                        const char** reason, uint32_t* reason_length);
