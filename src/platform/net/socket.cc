#include "platform/net/socket.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "platform/net/socket_table.h"

namespace platform {
namespace {

sockaddr_in ToHost(const SocketAddress& address) {
  sockaddr_in host = {};
  host.sin_family = address.family;
  host.sin_port = address.port;
  host.sin_addr.s_addr = address.address;
  return host;
}

SocketAddress FromHost(const sockaddr_in& host) {
  return {.port = host.sin_port, .address = host.sin_addr.s_addr};
}

int32_t GetAddress(int32_t socket, SocketAddress* address, int (*get)(int, sockaddr*, socklen_t*)) {
  sockaddr_in host = {};
  socklen_t size = sizeof host;
  const int32_t result = ResultOf(get(socket, reinterpret_cast<sockaddr*>(&host), &size));
  if (result >= 0) *address = FromHost(host);
  return result;
}

bool IsStream(int32_t socket) {
  int type = 0;
  socklen_t size = sizeof type;
  getsockopt(socket, SOL_SOCKET, SO_TYPE, &type, &size);
  return type == SOCK_STREAM;
}

size_t SizeOf(std::span<const iovec> parts) {
  size_t size = 0;
  for (const iovec& part : parts) size += part.iov_len;
  return size;
}

// Returns what is left of the parts after their first `done` bytes.
std::vector<iovec> Rest(std::span<const iovec> parts, size_t done) {
  std::vector<iovec> rest;
  for (iovec part : parts) {
    const size_t skipped = std::min(done, part.iov_len);
    done -= skipped;
    part.iov_base = static_cast<char*>(part.iov_base) + skipped;
    part.iov_len -= skipped;
    if (part.iov_len > 0) rest.push_back(part);
  }
  return rest;
}

// Sends or receives the parts. `move` makes one call of sendmsg or recvmsg. If `wants_all` is true,
// it is called until everything is moved, or until the wait for that ends. `message` has everything
// but the parts.
template <typename Move>
int32_t MoveParts(SocketWait wait, msghdr* message, std::span<const iovec> parts, int32_t flags,
                  bool wants_all, Move move) {
  if (wait.TakeOwedAbort()) return -kAborted;
  const size_t size = SizeOf(parts);
  message->msg_iov = const_cast<iovec*>(parts.data());
  message->msg_iovlen = parts.size();
  std::vector<iovec> rest;
  size_t done = 0;
  for (;;) {
    const ssize_t moved = move(message);
    if (moved >= 0) {
      done += static_cast<size_t>(moved);
      if (done >= size || moved == 0 || !wants_all) return static_cast<int32_t>(done);
      rest = Rest(parts, done);
      message->msg_iov = rest.data();
      message->msg_iovlen = rest.size();
      continue;
    }
    int32_t result = ResultOf(static_cast<int>(moved));
    if (result == -kWouldBlock && (flags & kDoNotWait) == 0) result = wait.Wait();
    if (result == -kAborted && done > 0) wait.OweAbort();
    if (result != 0) return done > 0 ? static_cast<int32_t>(done) : result;
  }
}

// Sends a message. If it has only one part, this uses sendto, which is about 5 % faster than
// sendmsg.
ssize_t SendMessage(int32_t socket, const msghdr& message) {
  if (message.msg_iovlen != 1) return sendmsg(socket, &message, MSG_NOSIGNAL);
  return sendto(socket, message.msg_iov->iov_base, message.msg_iov->iov_len, MSG_NOSIGNAL,
                static_cast<const sockaddr*>(message.msg_name), message.msg_namelen);
}

// Receives a message. If it has only one part, this uses recvfrom, which is faster than recvmsg.
ssize_t ReceiveMessage(int32_t socket, msghdr* message, int flags) {
  if (message->msg_iovlen != 1 || message->msg_control) return recvmsg(socket, message, flags);
  return recvfrom(socket, message->msg_iov->iov_base, message->msg_iov->iov_len, flags,
                  static_cast<sockaddr*>(message->msg_name), &message->msg_namelen);
}

int32_t ReportedInterface(const msghdr& message) {
  const cmsghdr* const header = CMSG_FIRSTHDR(&message);
  if (header == nullptr || header->cmsg_type != IP_PKTINFO) return 0;
  in_pktinfo info;
  memcpy(&info, CMSG_DATA(header), sizeof info);
  return info.ipi_ifindex;
}

// Options that Linux has too, under other numbers.
struct HostOption {
  int32_t level;
  int32_t option;
  int host_level;
  int host_option;
};
constexpr HostOption kHostOptions[] = {
    {kSocketLevel, kReuseAddress, SOL_SOCKET, SO_REUSEADDR},
    {kSocketLevel, kBroadcast, SOL_SOCKET, SO_BROADCAST},
    {kSocketLevel, kReusePort, SOL_SOCKET, SO_REUSEPORT},
    {kInternetLevel, kMulticastLifetime, IPPROTO_IP, IP_MULTICAST_TTL},
    {kInternetLevel, kReportInterface, IPPROTO_IP, IP_PKTINFO},
    {kTcpLevel, kNoDelay, IPPROTO_TCP, TCP_NODELAY},
};

const HostOption* FindHostOption(int32_t level, int32_t option) {
  for (const HostOption& entry : kHostOptions) {
    if (entry.level == level && entry.option == option) return &entry;
  }
  return nullptr;
}

// Options of kSocketLevel that are accepted, but have no effect.
constexpr int32_t kOptionsWithoutEffect[] = {0x10000, 0x100000, 0x8000000};

// Returns where the table keeps an option, or null if it doesn't keep this one.
int32_t* StoredOption(Socket* socket, int32_t option) {
  switch (option) {
    case kSendTimeout:
      return &socket->send_timeout;
    case kReceiveTimeout:
      return &socket->receive_timeout;
    case kNonBlockingMode:
      return &socket->non_blocking;
    case kTrafficPolicy:
      return &socket->policy;
    case kTrafficPriority:
      return &socket->priority;
    default:
      return nullptr;
  }
}

int32_t TakeError(int32_t socket, int32_t* error) {
  int host_error = 0;
  socklen_t size = sizeof host_error;
  const int32_t result = ResultOf(getsockopt(socket, SOL_SOCKET, SO_ERROR, &host_error, &size));
  *error = host_error == 0 ? 0 : ErrorFromLinux(host_error);
  return result;
}

}  // namespace

int32_t OpenSocket(const char* name, int32_t family, int32_t type, int32_t protocol) {
  if (family != kInternet) return -kFamilyNotSupported;
  if (type != kStream && type != kDatagram && type != kRaw) return -kProtocolNotSupported;
  // The three types have the same numbers on the coprocessor, on Linux and as a SocketKind.
  return SocketTable::Get().Add(
      base::Descriptor(socket(AF_INET, type | SOCK_NONBLOCK | SOCK_CLOEXEC, protocol)),
      {.kind = static_cast<SocketKind>(type), .name = name, .idle = type == kStream});
}

int32_t CloseSocket(int32_t socket) { return SocketTable::Get().Close(socket); }

int32_t AbortSocket(int32_t socket) { return SocketTable::Get().Abort(socket, false); }

int32_t AbortSocketForGood(int32_t socket) { return SocketTable::Get().Abort(socket, true); }

int32_t Bind(int32_t socket, const SocketAddress& address) {
  const sockaddr_in host = ToHost(address);
  return ResultOf(bind(socket, reinterpret_cast<const sockaddr*>(&host), sizeof host));
}

int32_t Listen(int32_t socket, int32_t backlog) {
  const int32_t result = ResultOf(listen(socket, backlog));
  return result == 0 ? SocketTable::Get().Activate(socket) : result;
}

int32_t Accept(int32_t socket, SocketAddress* peer) {
  SocketTable& table = SocketTable::Get();
  SocketWait wait(socket, SocketWait::kToReceive);
  for (;;) {
    sockaddr_in host = {};
    socklen_t size = sizeof host;
    base::Descriptor accepted(
        accept4(socket, reinterpret_cast<sockaddr*>(&host), &size, SOCK_NONBLOCK | SOCK_CLOEXEC));
    if (accepted) {
      if (peer != nullptr) *peer = FromHost(host);
      std::string name;
      {
        base::Lock hold(table.lock);
        if (const Socket* listener = table.Find(socket)) name = listener->name;
      }
      return table.Add(std::move(accepted), {.kind = SocketKind::kTcp, .name = std::move(name)});
    }
    int32_t result = ResultOf(-1);
    if (result == -kWouldBlock) result = wait.Wait();
    if (result != 0) return result;
  }
}

int32_t Connect(int32_t socket, const SocketAddress& address) {
  const sockaddr_in host = ToHost(address);
  int32_t result = ResultOf(connect(socket, reinterpret_cast<const sockaddr*>(&host), sizeof host));
  if (result != 0 && result != -kInProgress) return result;
  SocketTable& table = SocketTable::Get();
  const int32_t watched = table.Activate(socket);
  if (watched < 0 || result == 0) return watched;

  {
    base::Lock hold(table.lock);
    const Socket* const known = table.Find(socket);
    if (known != nullptr && known->non_blocking) return -kInProgress;
  }
  result = SocketWait(socket, SocketWait::kToSend).Wait();
  if (result != 0) return result;
  int32_t error = 0;
  result = TakeError(socket, &error);
  return result != 0 ? result : -error;
}

int32_t Shutdown(int32_t socket, int32_t how) { return ResultOf(shutdown(socket, how)); }

int32_t GetLocalAddress(int32_t socket, SocketAddress* address) {
  return GetAddress(socket, address, getsockname);
}

int32_t GetPeerAddress(int32_t socket, SocketAddress* address) {
  return GetAddress(socket, address, getpeername);
}

int32_t Send(int32_t socket, std::span<const uint8_t> data, int32_t flags,
             const SocketAddress* to) {
  const iovec part = {const_cast<uint8_t*>(data.data()), data.size()};
  return SendParts(socket, {&part, 1}, flags, to);
}

int32_t Receive(int32_t socket, std::span<uint8_t> buffer, int32_t flags, SocketAddress* from) {
  const iovec part = {buffer.data(), buffer.size()};
  return ReceiveParts(socket, {&part, 1}, flags, from);
}

int32_t SendParts(int32_t socket, std::span<const iovec> parts, int32_t flags,
                  const SocketAddress* to) {
  sockaddr_in host;
  msghdr message = {};
  if (to != nullptr) {
    host = ToHost(*to);
    message.msg_name = &host;
    message.msg_namelen = sizeof host;
  }
  return MoveParts(SocketWait(socket, SocketWait::kToSend), &message, parts, flags, true,
                   [=](const msghdr* rest) { return SendMessage(socket, *rest); });
}

int32_t ReceiveParts(int32_t socket, std::span<const iovec> parts, int32_t flags,
                     SocketAddress* from, int32_t* interface_index) {
  sockaddr_in host = {};
  msghdr message = {};
  if (from != nullptr) {
    message.msg_name = &host;
    message.msg_namelen = sizeof host;
  }
  alignas(cmsghdr) char control[CMSG_SPACE(sizeof(in_pktinfo))];
  if (interface_index != nullptr) {
    message.msg_control = control;
    message.msg_controllen = sizeof control;
  }
  const int host_flags = (flags & kPeek) != 0 ? MSG_PEEK : 0;
  const bool wants_all = (flags & kWaitForAll) != 0 && host_flags == 0 && IsStream(socket);
  const int32_t size =
      MoveParts(SocketWait(socket, SocketWait::kToReceive), &message, parts, flags, wants_all,
                [=](msghdr* rest) { return ReceiveMessage(socket, rest, host_flags); });
  if (size < 0) return size;
  if (from != nullptr) *from = FromHost(host);
  if (interface_index != nullptr) *interface_index = ReportedInterface(message);
  return size;
}

int32_t AwaitSocket(int32_t socket, Transfer transfer) {
  const bool sends = transfer == Transfer::kSend;
  return SocketWait(socket, sends ? SocketWait::kToSend : SocketWait::kToReceive).Wait();
}

int32_t SetSocketOption(int32_t socket, int32_t level, int32_t option, const void* value,
                        uint32_t size) {
  if (const HostOption* host = FindHostOption(level, option)) {
    return ResultOf(setsockopt(socket, host->host_level, host->host_option, value, size));
  }
  int32_t number;
  if (size != sizeof number) return -kInvalid;
  memcpy(&number, value, sizeof number);
  if (level == kInternetLevel && option == kOutgoingInterface) {
    return ResultOf(setsockopt(socket, SOL_SOCKET, SO_BINDTOIFINDEX, &number, sizeof number));
  }
  if (level != kSocketLevel) return -kNoProtocolOption;

  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  Socket* const known = table.Find(socket);
  if (known == nullptr) return -kBadDescriptor;
  if (std::ranges::count(kOptionsWithoutEffect, option) != 0) return 0;
  int32_t* const stored = StoredOption(known, option);
  if (stored == nullptr) return -kNoProtocolOption;
  *stored = number;
  return 0;
}

int32_t GetSocketOption(int32_t socket, int32_t level, int32_t option, void* value,
                        uint32_t* size) {
  if (const HostOption* host = FindHostOption(level, option)) {
    return ResultOf(getsockopt(socket, host->host_level, host->host_option, value, size));
  }
  if (level != kSocketLevel) return -kNoProtocolOption;
  if (*size < sizeof(int32_t)) return -kInvalid;

  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  Socket* const known = table.Find(socket);
  if (known == nullptr) return -kBadDescriptor;
  int32_t number = 0;
  if (option == kPendingError) {
    // Event sets and resolver ids have no error of their own.
    if (known->watcher == nullptr) {
      const int32_t result = TakeError(socket, &number);
      if (result != 0) return result;
    }
  } else {
    const int32_t* const stored = StoredOption(known, option);
    if (stored == nullptr) return -kNoProtocolOption;
    number = *stored;
  }
  memcpy(value, &number, sizeof number);
  *size = sizeof number;
  return 0;
}

}  // namespace platform
