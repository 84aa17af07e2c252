#include "yn/websocket/websocket.h"

#include <cstring>
#include <memory>

#include "base/byte_reader.h"
#include "base/bytes.h"
#include "base/no_destructor.h"
#include "common_lib/frame/id_table.h"
#include "common_lib/frame/no_memory.h"
#include "yn/websocket/connection.h"

using KroYnWebSocket::Connection;
using KroYnWebSocket::Opcode;
using KroYnWebSocket::RequestHeaders;

namespace {

constexpr int32_t kInvalid = KRO_YN_WEBSOCKET_ERROR_INVALID_ARGUMENT;

frame::IdTable<Connection>& Connections() {
  static base::NoDestructor<frame::IdTable<Connection>> table(1, INT32_MAX);
  return *table;
}

// Does what all calls with a handle have in common: finds the connection and turns a lack of memory
// into a result code.
int32_t WithConnection(KroYnWebSocketHandle handle, bool arguments_ok, auto work) {
  const auto connection = Connections().Find(handle);
  if (connection == nullptr || !arguments_ok) return kInvalid;
  return frame::OrNoMemory(KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY, [&] { return work(*connection); });
}

int32_t WithHeaders(KroYnWebSocketHandle handle, bool arguments_ok, auto work) {
  return WithConnection(handle, arguments_ok,
                        [&](Connection& connection) { return work(connection.headers()); });
}

std::string_view Text(const char* text, size_t most) { return {text, strnlen(text, most)}; }

// Creates a connection in memory from the caller's allocator. The caller's record may no longer
// exist when that memory is freed, so the deleter has a copy of the allocator.
std::shared_ptr<Connection> MakeConnection(const KroYnWebSocketOpenParam& param) {
  kro::yn::Buffer block = kro::yn::AllocateBuffer(&param.allocator, sizeof(Connection));
  if (block == nullptr) throw std::bad_alloc();
  new (block.get()) Connection(param);
  return {reinterpret_cast<Connection*>(block.release()),
          [allocator = param.allocator](Connection* connection) {
            std::destroy_at(connection);
            allocator.Free(connection);
          }};
}

}  // namespace

int32_t kroYnWebSocketOpenConnection(const KroYnWebSocketOpenParam* param,
                                     KroYnWebSocketHandle* handle) {
  if (param == nullptr || handle == nullptr) return kInvalid;
  *handle = 0;
  if (param->allocator.malloc == nullptr || param->allocator.free == nullptr ||
      param->host == nullptr || param->path == nullptr) {
    return kInvalid;
  }
  return frame::OrNoMemory(KRO_YN_WEBSOCKET_ERROR_OUT_OF_MEMORY, [&] {
    *handle = Connections().Insert(MakeConnection(*param));
    return 0;
  });
}

int32_t kroYnWebSocketCloseConnection(KroYnWebSocketHandle handle) {
  const auto connection = Connections().Remove(handle);
  if (connection == nullptr) return kInvalid;
  connection->Abort();
  return 0;
}

int32_t kroYnWebSocketAbort(KroYnWebSocketHandle handle) {
  return WithConnection(handle, true, [](Connection& connection) {
    connection.Abort();
    return 0;
  });
}

int32_t kroYnWebSocketSetHttpRequestHeader(KroYnWebSocketHandle handle, uint32_t count,
                                           const char* const* names, const char* const* values) {
  return WithHeaders(handle, names != nullptr && values != nullptr, [&](RequestHeaders& headers) {
    return headers.Set({names, count}, {values, count});
  });
}

int32_t kroYnWebSocketClearHttpRequestHeader(KroYnWebSocketHandle handle) {
  return WithHeaders(handle, true, [](RequestHeaders& headers) { return headers.Set({}, {}); });
}

int32_t kroYnWebSocketAddHttpRequestHeader(KroYnWebSocketHandle handle, const char* name,
                                           uint32_t name_length, const char* value,
                                           uint32_t value_length) {
  const bool given = name != nullptr && name_length != 0 && value != nullptr && value_length != 0;
  return WithHeaders(handle, given, [&](RequestHeaders& headers) {
    return headers.Add(Text(name, name_length), Text(value, value_length));
  });
}

int32_t kroYnWebSocketRemoveHttpRequestHeader(KroYnWebSocketHandle handle, const char* name,
                                              uint32_t name_length) {
  return WithHeaders(handle, name != nullptr && name_length != 0, [&](RequestHeaders& headers) {
    return headers.Remove(Text(name, name_length));
  });
}

int32_t kroYnWebSocketSetTimeout(KroYnWebSocketHandle handle, int32_t resolver_retries,
                                 int32_t resolver_timeout, int32_t, int32_t send_timeout) {
  return WithConnection(handle, true, [&](Connection& connection) {
    connection.SetTimeouts({resolver_retries, resolver_timeout, send_timeout});
    return 0;
  });
}

int32_t kroYnWebSocketConnect(KroYnWebSocketHandle handle) {
  return WithConnection(handle, true, [](Connection& connection) { return connection.Connect(); });
}

int32_t kroYnWebSocketGetHttpResponseStatus(KroYnWebSocketHandle handle, int32_t* status) {
  return WithConnection(handle, status != nullptr, [&](const Connection& connection) {
    return connection.GetResponseStatus(status);
  });
}

int32_t kroYnWebSocketAvoidServer(KroYnWebSocketHandle handle) {
  return WithConnection(handle, true, [](const Connection& connection) {
    connection.AvoidServer();
    return 0;
  });
}

int32_t kroYnWebSocketGetHttpResponseHeader(KroYnWebSocketHandle handle, const char* name,
                                            const char** value, uint32_t* length) {
  return WithConnection(handle, true, [&](const Connection& connection) {
    return connection.GetResponseHeader(name, value, length);
  });
}

int32_t kroYnWebSocketSendDataMessage(KroYnWebSocketHandle handle, const void* data,
                                      uint32_t size) {
  constexpr uint32_t kMostData = 125;
  const bool valid = size <= kMostData && (data != nullptr || size == 0);
  return WithConnection(handle, valid, [&](Connection& connection) {
    return connection.Send(Opcode::kBinary, {static_cast<const uint8_t*>(data), size});
  });
}

int32_t kroYnWebSocketSendTextMessage(KroYnWebSocketHandle handle, const char* text,
                                      uint32_t max_length) {
  return WithConnection(handle, text != nullptr, [&](Connection& connection) {
    return connection.Send(Opcode::kText, base::AsBytes(Text(text, max_length)));
  });
}

int32_t kroYnWebSocketShutdown(KroYnWebSocketHandle handle) {
  return WithConnection(handle, true, [](Connection& connection) { return connection.Shutdown(); });
}

int32_t kroYnWebSocketRecvMessage(KroYnWebSocketHandle handle, uint32_t size, void* buffer,
                                  KroYnWebSocketMessageType* type, uint32_t* length) {
  const bool given = buffer != nullptr && type != nullptr && length != nullptr;
  return WithConnection(handle, given, [&](Connection& connection) {
    *type = KRO_YN_WEBSOCKET_MESSAGE_NONE;
    *length = 0;
    return connection.Receive({static_cast<uint8_t*>(buffer), size}, type, length);
  });
}

int32_t kroYnWebSocketParseCloseMessage(const void* data, uint32_t length, uint16_t* status,
                                        const char** reason, uint32_t* reason_length) {
  if (data == nullptr || length == 0 || status == nullptr || reason == nullptr ||
      reason_length == nullptr) {
    return kInvalid;
  }
  base::ByteReader reader({static_cast<const uint8_t*>(data), length});
  *status = reader.Big<uint16_t>();
  *reason_length = reader.ok() ? static_cast<uint32_t>(reader.left()) : 0;
  *reason = *reason_length == 0 ? nullptr : base::AsText(reader.Block(*reason_length)).data();
  return 0;
}
