// Sockets, each with a name for the diagnostics. platform/net/socket.h describes what each call
// does and lists the numbers of types, flags and options; the calls here return codes of
// net_error.h instead. None of them takes a lock of this layer.
#pragma once

#include <sys/uio.h>

#include <cstdint>
#include <utility>

#include "net/libnet/address.h"
#include "net/libnet/net_error.h"
#include "platform/net/socket.h"

// An option at platform::kSocketLevel that can only be read. It gives the same as
// platform::kPendingError, but as a code of net_error.h.
constexpr int32_t KRO_NET_SO_ERROR_EX = 0x1107;

struct KroNetMsghdr {
  KroNetSockaddr* name;  // the peer, or null
  uint32_t nameLength;
  const iovec* parts;
  int32_t partCount;
  int32_t interfaceIndex;  // a receive fills it in, if platform::kReportInterface is set
};

using KroNetSockInfo = platform::SocketInfo;
constexpr int32_t KRO_NET_SOCKINFO_STATE_ESTABLISHED = 6;

int32_t kroNetSocket(const char* name, int32_t family, int32_t type, int32_t protocol);
int32_t kroNetSocketClose(int32_t socket);
// Ends all calls that wait for the socket right now: they return net::kAborted. The socket stays
// usable. Returns net::kNothingToAbort if no call was waiting and no epoll set has the socket.
// `flags` is ignored.
int32_t kroNetSocketAbort(int32_t socket, int32_t flags);

int32_t kroNetBind(int32_t socket, const KroNetSockaddr* address, uint32_t length);
int32_t kroNetListen(int32_t socket, int32_t backlog);
int32_t kroNetAccept(int32_t socket, KroNetSockaddr* address, uint32_t* length);
int32_t kroNetConnect(int32_t socket, const KroNetSockaddr* address, uint32_t length);
int32_t kroNetShutdown(int32_t socket, int32_t how);
int32_t kroNetGetsockname(int32_t socket, KroNetSockaddr* address, uint32_t* length);
int32_t kroNetGetpeername(int32_t socket, KroNetSockaddr* address, uint32_t* length);

int32_t kroNetSend(int32_t socket, const void* data, uint32_t size, int32_t flags);
int32_t kroNetSendto(int32_t socket, const void* data, uint32_t size, int32_t flags,
                     const KroNetSockaddr* address, uint32_t length);
int32_t kroNetSendmsg(int32_t socket, const KroNetMsghdr* message, int32_t flags);
int32_t kroNetRecv(int32_t socket, void* buffer, uint32_t size, int32_t flags);
int32_t kroNetRecvfrom(int32_t socket, void* buffer, uint32_t size, int32_t flags,
                       KroNetSockaddr* address, uint32_t* length);
int32_t kroNetRecvmsg(int32_t socket, KroNetMsghdr* message, int32_t flags);

int32_t kroNetSetsockopt(int32_t socket, int32_t level, int32_t option, const void* value,
                         uint32_t size);
int32_t kroNetGetsockopt(int32_t socket, int32_t level, int32_t option, void* value,
                         uint32_t* size);

// For kroNetIoctl: switches non-blocking mode on or off. The argument is an int32_t.
constexpr uint32_t KRO_NET_FIONBIO = 0x8004667e;
// For kroNetIoctl: reads the number of bytes that can be received now. The argument is an int32_t.
constexpr uint32_t KRO_NET_FIONREAD = 0x4004667f;
int32_t kroNetIoctl(int32_t socket, uint32_t request, void* argument);

// Fills in the record of one socket, or the records of all sockets if `socket` is -1, and returns
// how many. If `records` is null, it only returns how many there are.
int32_t kroNetGetSockInfo(int32_t socket, KroNetSockInfo* records, int32_t count, int32_t flags);

namespace net {

// Waits until the socket is ready to send or to receive, and transfers nothing. Returns 0 when a
// send or receive is worth trying again.
int32_t AwaitSocket(int32_t socket, platform::Transfer transfer);

// Sets an option whose value is one 32-bit number, as nearly all are.
inline int32_t SetOption(int32_t socket, int32_t level, int32_t option, int32_t value) {
  return kroNetSetsockopt(socket, level, option, &value, sizeof value);
}

// Owns the id of a socket, an epoll set, or anything else that kroNetSocketClose closes.
class Socket {
 public:
  Socket() = default;
  // Takes the result of a call that opens something. If that call has failed, this object is empty,
  // and get() returns the failure.
  explicit Socket(int32_t id) : id_(id) {}
  Socket(Socket&& other) noexcept : id_(std::exchange(other.id_, -1)) {}
  Socket& operator=(Socket&& other) noexcept {
    Close();
    id_ = std::exchange(other.id_, -1);
    return *this;
  }
  ~Socket() { Close(); }

  explicit operator bool() const { return id_ >= 0; }
  int32_t get() const { return id_; }
  void Close() {
    if (*this) kroNetSocketClose(id_);
    id_ = -1;
  }

 private:
  int32_t id_ = -1;
};

}  // namespace net
