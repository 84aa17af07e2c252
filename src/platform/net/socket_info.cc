#include <linux/sockios.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/ioctl.h>
#include <sys/socket.h>

#include "base/text.h"
#include "platform/net/socket.h"
#include "platform/net/socket_table.h"

namespace platform {
namespace {

// The coprocessor's number for each of Linux's TCP states, which begin at 1.
constexpr uint8_t kTcpStates[] = {0, 6, 4, 5, 7, 8, 12, 1, 9, 11, 3, 10};

int32_t TcpState(int32_t id, const Socket& socket) {
  if (socket.idle) return 2;
  tcp_info info = {};
  socklen_t size = sizeof info;
  getsockopt(id, IPPROTO_TCP, TCP_INFO, &info, &size);
  return info.tcpi_state < std::size(kTcpStates) ? kTcpStates[info.tcpi_state] : 0;
}

int32_t Queue(int32_t id, unsigned long request) {
  int bytes = 0;
  return ioctl(id, request, &bytes) == 0 ? bytes : 0;
}

int32_t Buffer(int32_t id, int option) {
  int bytes = 0;
  socklen_t size = sizeof bytes;
  getsockopt(id, SOL_SOCKET, option, &bytes, &size);
  return bytes;
}

SocketInfo InfoOf(int32_t id, const Socket& socket) {
  SocketInfo info = {};
  base::CopyTerminated(info.name, socket.name);
  info.id = id;
  info.kind = static_cast<uint8_t>(socket.kind);
  info.policy = static_cast<int8_t>(socket.policy);
  info.priority = static_cast<int8_t>(socket.priority);
  info.owner = 1;
  for (const Socket::Waiter* waiter : socket.waiters) info.marks |= waiter->sends ? 0x2 : 0x1;
  if (socket.non_blocking != 0) info.marks |= 0x20;
  if (socket.watcher) return info;

  SocketAddress address;
  if (GetLocalAddress(id, &address) == 0) {
    info.local_address = address.address;
    info.local_port = address.port;
  }
  if (GetPeerAddress(id, &address) == 0) {
    info.remote_address = address.address;
    info.remote_port = address.port;
  }
  if (socket.kind == SocketKind::kTcp) info.tcp_state = TcpState(id, socket);
  info.receive_queue = Queue(id, SIOCINQ);
  info.send_queue = Queue(id, SIOCOUTQ);
  info.receive_buffer = Buffer(id, SO_RCVBUF);
  info.send_buffer = Buffer(id, SO_SNDBUF);
  return info;
}

}  // namespace

int32_t GetSocketInfo(int32_t socket, std::span<SocketInfo> records) {
  SocketTable& table = SocketTable::Get();
  base::Lock hold(table.lock);
  if (socket != -1) {
    const Socket* const known = table.Find(socket);
    if (known == nullptr) return -kBadDescriptor;
    if (!records.empty()) records[0] = InfoOf(socket, *known);
    return 1;
  }
  if (records.empty()) return static_cast<int32_t>(table.all().size());
  size_t count = 0;
  for (const auto& [id, known] : table.all()) {
    if (count == records.size()) break;
    records[count++] = InfoOf(id, known);
  }
  return static_cast<int32_t>(count);
}

}  // namespace platform
