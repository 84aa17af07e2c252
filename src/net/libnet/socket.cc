#include "net/libnet/socket.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "net/libnet/guard.h"

using namespace net;

namespace {

constexpr int32_t kSockInfoOfAllProcesses = 0x10000;

// Makes a call that takes an address, after checking that the address is whole.
template <typename Call>
int32_t WithAddress(const KroNetSockaddr* address, uint32_t length, Call call) {
  return Guarded([&]() -> int32_t {
    if (address == nullptr) return -platform::kBadAddress;
    return length < sizeof *address ? -platform::kInvalid : call(*address);
  });
}

// Makes a call that gives an address. The caller gets as much of it as it has room for, if any.
template <typename Call>
int32_t GivingAddress(KroNetSockaddr* address, uint32_t* length, Call call) {
  return Guarded([&] {
    if (address == nullptr || length == nullptr) return call(nullptr);
    KroNetSockaddr whole;
    const int32_t result = call(&whole);
    if (result < 0) return result;
    *length = std::min<uint32_t>(*length, sizeof whole);
    memcpy(static_cast<void*>(address), &whole, *length);
    return result;
  });
}

// Limits the size to the largest number that a result can hold.
template <typename Byte, typename Void>
std::span<Byte> Bytes(Void* data, uint32_t size) {
  return {static_cast<Byte*>(data), std::min<uint32_t>(size, INT32_MAX)};
}

std::span<const iovec> PartsOf(const KroNetMsghdr& message) {
  return {message.parts, static_cast<size_t>(message.partCount)};
}

int32_t CheckMessage(const KroNetMsghdr* message) {
  if (message == nullptr) return -platform::kBadAddress;
  if (message->partCount < 0) return -platform::kInvalid;
  if (message->partCount > 0 && message->parts == nullptr) return -platform::kBadAddress;
  const bool short_name = message->name != nullptr && message->nameLength < sizeof *message->name;
  return short_name ? -platform::kInvalid : 0;
}

int32_t GetErrorAsResult(int32_t socket, void* value, uint32_t* size) {
  const int32_t result = platform::GetSocketOption(socket, platform::kSocketLevel,
                                                   platform::kPendingError, value, size);
  if (result < 0) return result;
  int32_t error;
  memcpy(&error, value, sizeof error);
  error = FromPlatform(-error);
  memcpy(value, &error, sizeof error);
  return 0;
}

}  // namespace

int32_t kroNetSocket(const char* name, int32_t family, int32_t type, int32_t protocol) {
  return Guarded([=] { return platform::OpenSocket(name ? name : "", family, type, protocol); });
}

int32_t kroNetSocketClose(int32_t socket) {
  return Guarded([=] { return platform::CloseSocket(socket); });
}

int32_t kroNetSocketAbort(int32_t socket, int32_t) {
  return Guarded([=] { return platform::AbortSocket(socket); });
}

int32_t kroNetBind(int32_t socket, const KroNetSockaddr* address, uint32_t length) {
  return WithAddress(address, length, [=](auto& own) { return platform::Bind(socket, own); });
}

int32_t kroNetListen(int32_t socket, int32_t backlog) {
  return Guarded([=] { return platform::Listen(socket, backlog); });
}

int32_t kroNetAccept(int32_t socket, KroNetSockaddr* address, uint32_t* length) {
  return GivingAddress(address, length,
                       [=](KroNetSockaddr* peer) { return platform::Accept(socket, peer); });
}

int32_t kroNetConnect(int32_t socket, const KroNetSockaddr* address, uint32_t length) {
  return WithAddress(address, length, [=](auto& peer) { return platform::Connect(socket, peer); });
}

int32_t kroNetShutdown(int32_t socket, int32_t how) {
  return Guarded([=] { return platform::Shutdown(socket, how); });
}

int32_t kroNetGetsockname(int32_t socket, KroNetSockaddr* address, uint32_t* length) {
  return GivingAddress(address, length, [=](KroNetSockaddr* own) {
    return own ? platform::GetLocalAddress(socket, own) : -platform::kBadAddress;
  });
}

int32_t kroNetGetpeername(int32_t socket, KroNetSockaddr* address, uint32_t* length) {
  return GivingAddress(address, length, [=](KroNetSockaddr* peer) {
    return peer ? platform::GetPeerAddress(socket, peer) : -platform::kBadAddress;
  });
}

int32_t kroNetSend(int32_t socket, const void* data, uint32_t size, int32_t flags) {
  return Guarded([=] { return platform::Send(socket, Bytes<const uint8_t>(data, size), flags); });
}

int32_t kroNetSendto(int32_t socket, const void* data, uint32_t size, int32_t flags,
                     const KroNetSockaddr* address, uint32_t length) {
  if (address == nullptr) return kroNetSend(socket, data, size, flags);
  return WithAddress(address, length, [=](auto& peer) {
    return platform::Send(socket, Bytes<const uint8_t>(data, size), flags, &peer);
  });
}

int32_t kroNetSendmsg(int32_t socket, const KroNetMsghdr* message, int32_t flags) {
  return Guarded([=] {
    if (const int32_t result = CheckMessage(message)) return result;
    return platform::SendParts(socket, PartsOf(*message), flags, message->name);
  });
}

int32_t kroNetRecv(int32_t socket, void* buffer, uint32_t size, int32_t flags) {
  return kroNetRecvfrom(socket, buffer, size, flags, nullptr, nullptr);
}

int32_t kroNetRecvfrom(int32_t socket, void* buffer, uint32_t size, int32_t flags,
                       KroNetSockaddr* address, uint32_t* length) {
  return GivingAddress(address, length, [=](KroNetSockaddr* peer) {
    return platform::Receive(socket, Bytes<uint8_t>(buffer, size), flags, peer);
  });
}

int32_t kroNetRecvmsg(int32_t socket, KroNetMsghdr* message, int32_t flags) {
  return Guarded([=] {
    if (const int32_t result = CheckMessage(message)) return result;
    return platform::ReceiveParts(socket, PartsOf(*message), flags, message->name,
                                  &message->interfaceIndex);
  });
}

int32_t net::AwaitSocket(int32_t socket, platform::Transfer transfer) {
  return Guarded([=] { return platform::AwaitSocket(socket, transfer); });
}

int32_t kroNetSetsockopt(int32_t socket, int32_t level, int32_t option, const void* value,
                         uint32_t size) {
  return Guarded([=]() -> int32_t {
    if (value == nullptr) return -platform::kBadAddress;
    return platform::SetSocketOption(socket, level, option, value, size);
  });
}

int32_t kroNetGetsockopt(int32_t socket, int32_t level, int32_t option, void* value,
                         uint32_t* size) {
  return Guarded([=]() -> int32_t {
    if (value == nullptr || size == nullptr) return -platform::kBadAddress;
    if (level == platform::kSocketLevel && option == KRO_NET_SO_ERROR_EX) {
      return GetErrorAsResult(socket, value, size);
    }
    return platform::GetSocketOption(socket, level, option, value, size);
  });
}

int32_t kroNetIoctl(int32_t socket, uint32_t request, void* argument) {
  return Guarded([=]() -> int32_t {
    if (argument == nullptr) return -platform::kBadAddress;
    if (socket < 0) return -platform::kBadDescriptor;
    if (request == KRO_NET_FIONBIO) {
      return platform::SetSocketOption(socket, platform::kSocketLevel, platform::kNonBlockingMode,
                                       argument, sizeof(int32_t));
    }
    if (request != KRO_NET_FIONREAD) return -platform::kNotSupported;
    KroNetSockInfo info;
    const int32_t result = platform::GetSocketInfo(socket, {&info, 1});
    if (result < 0) return result;
    memcpy(argument, &info.receive_queue, sizeof(int32_t));
    return 0;
  });
}

int32_t kroNetGetSockInfo(int32_t socket, KroNetSockInfo* records, int32_t count, int32_t flags) {
  return Guarded([=]() -> int32_t {
    if ((flags & kSockInfoOfAllProcesses) != 0 || count < 0) return -platform::kInvalid;
    return platform::GetSocketInfo(socket, {records, records ? static_cast<size_t>(count) : 0});
  });
}
