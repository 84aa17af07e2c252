// The public calls on connections.
#include <type_traits>

#include "ssl/context.h"
#include "ssl/ssl.h"

using namespace ssl;

namespace {

// Finds a connection, and returns the result of `work(Connection&)`, or 0 if it has none.
int32_t WithConnection(int32_t id, bool valid_arguments, auto work) try {
  // This reference and the one to the connection keep both objects alive for the whole call, even
  // if another thread deletes them meanwhile. The checks have a fixed order: context, arguments,
  // connection.
  std::shared_ptr<Context> context;
  const int32_t result = FindContext(frame::ContextOf(id), context);
  if (result < 0) return result;
  if (!valid_arguments) return kInvalid;
  const std::shared_ptr<Connection> connection = context->connections.Find(id);
  if (connection == nullptr) return kBadId;
  // The type of `work` decides at compile time which branch exists. In the other branch, a bool
  // such as that of HasPending becomes 0 or 1.
  if constexpr (std::is_void_v<decltype(work(*connection))>) {
    work(*connection);
    return 0;
  } else {
    return work(*connection);
  }
} catch (const std::bad_alloc&) {
  return kOutOfMemory;
}

int32_t WithConnection(int32_t id, auto work) { return WithConnection(id, true, work); }

int32_t ChangeOptions(int32_t id, uint32_t allowed, uint32_t to_set, uint32_t to_clear) {
  // One bit outside `allowed` refuses the whole call, and nothing is changed. If 0x0F were
  // allowed, 0x11 would leave 0x10 and give kInvalid.
  return WithConnection(id, ((to_set | to_clear) & ~allowed) == 0,
                        [=](Connection& found) { found.ChangeOptions(to_set, to_clear); });
}

}  // namespace

int32_t kroSslCreateSslConnection(int32_t context, int32_t socket, const char* server_name) {
  return WithContext(context, [=](Context& found) {
    if (server_name == nullptr) return kInvalid;
    const std::pmr::polymorphic_allocator<> pool(found.memory());
    // The object comes from the context's pool, as do its server name and its reserve. If the pool
    // is full, std::bad_alloc passes through here, and WithContext turns it into kOutOfMemory.
    return found.connections.Insert(
        std::allocate_shared<Connection>(pool, found, socket, server_name));
  });
}

void kroSslDeleteSslConnection(int32_t connection) {
  WithContext(frame::ContextOf(connection), [=](Context& context) {
    // The id is removed first, so that later calls no longer find the connection. A call that
    // still waits for the socket has its own reference, so the object lives until that call
    // returns.
    if (const auto removed = context.connections.Remove(connection)) removed->CloseUnlessAwaited();
    return 0;
  });
}

int32_t kroSslConnect(int32_t connection) {
  return WithConnection(connection, [](Connection& found) { return found.Connect(); });
}

int32_t kroSslSend(int32_t connection, const void* data, int32_t length) {
  return WithConnection(connection, data != nullptr && length >= 0, [=](Connection& found) {
    // This runs only after the check for a negative length, so the cast can't wrap around.
    return found.Send({static_cast<const uint8_t*>(data), static_cast<size_t>(length)});
  });
}

int32_t kroSslRecv(int32_t connection, void* buffer, int32_t size) {
  return WithConnection(connection, buffer != nullptr && size >= 0, [=](Connection& found) {
    return found.Receive({static_cast<uint8_t*>(buffer), static_cast<size_t>(size)});
  });
}

int32_t kroSslHasPending(int32_t connection) {
  return WithConnection(connection, [](Connection& found) { return found.HasPending(); });
}

int32_t kroSslClose(int32_t connection) {
  return WithConnection(connection, [](Connection& found) { found.Close(); });
}

int32_t kroSslEnableOption(int32_t connection, uint32_t options) {
  return ChangeOptions(connection, KRO_SSL_OPTIONS_PUBLIC, options, 0);
}

int32_t kroSslDisableOption(int32_t connection, uint32_t options) {
  return ChangeOptions(connection, KRO_SSL_OPTIONS_PUBLIC, 0, options);
}

int32_t kroSslEnableOptionInternal(int32_t connection, uint32_t options) {
  return ChangeOptions(connection, KRO_SSL_OPTIONS_INTERNAL, options, 0);
}

int32_t kroSslDisableOptionInternal(int32_t connection, uint32_t options) {
  return ChangeOptions(connection, KRO_SSL_OPTIONS_INTERNAL, 0, options);
}

int32_t kroSslDisableOptionInternalInsecure(int32_t connection, uint32_t options) {
  return kroSslDisableOptionInternal(connection, options);
}

int32_t kroSslSetSslVersion(int32_t connection, int32_t version) {
  // The version isn't checked here. The next Connect passes it to the session, and returns the
  // result if that isn't 0.
  return WithConnection(connection, [=](Connection& found) { found.SetVersion(version); });
}

int32_t kroSslSetVerifyCallback(int32_t connection, KroSslVerifyCallback callback, void* argument) {
  return WithConnection(connection,
                        [=](Connection& found) { found.SetCallback(callback, argument); });
}

int32_t kroSslGetSslError(int32_t connection, int32_t* error, uint32_t* faults) {
  // The values are copied and not cleared, so asking again gives the same ones until something
  // else changes them.
  return WithConnection(connection, error != nullptr && faults != nullptr,
                        [=](Connection& found) { found.GetError(error, faults); });
}
