#include "platform/net/packet_capture.h"

#include <linux/if_packet.h>
#include <net/ethernet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <sys/time.h>

#include <algorithm>
#include <array>
#include <cstring>
#include <utility>

#include "platform/net/network_interface.h"
#include "platform/net/socket.h"
#include "platform/net/socket_table.h"

namespace platform {
namespace {

constexpr uint32_t kLongestPacket = 0xffff;

struct FileHeader {
  uint32_t magic = 0xa1b2c3d4;
  uint16_t major_version = 2;
  uint16_t minor_version = 4;
  int32_t time_zone = 0;
  uint32_t accuracy = 0;
  uint32_t longest_packet = kLongestPacket;
  uint32_t link_type = 1;  // Ethernet
};
static_assert(sizeof(FileHeader) == 24);

struct PacketHeader {
  uint32_t seconds;
  uint32_t microseconds;
  uint32_t captured_size;
  uint32_t size;
};

template <typename Value>
int SetOption(int descriptor, int level, int option, Value value) {
  return setsockopt(descriptor, level, option, &value, sizeof value);
}

// Returns the size of the next packet, or a negative error number.
int32_t NextSize(int32_t capture) {
  uint8_t unused;
  return static_cast<int32_t>(ResultOf(
      int64_t{recv(capture, &unused, sizeof unused, MSG_PEEK | MSG_TRUNC | MSG_DONTWAIT)}));
}

// Takes the next packet, and writes its header and its bytes into `record`.
void TakePacket(int32_t capture, uint32_t size, std::span<uint8_t> record) {
  PacketHeader header = {};
  iovec part = {record.data() + sizeof header, record.size() - sizeof header};
  alignas(cmsghdr) std::array<char, CMSG_SPACE(sizeof(timeval))> control;
  msghdr message = {};
  message.msg_iov = &part;
  message.msg_iovlen = 1;
  message.msg_control = control.data();
  message.msg_controllen = control.size();
  recvmsg(capture, &message, MSG_DONTWAIT);
  const cmsghdr* const option = CMSG_FIRSTHDR(&message);
  if (option != nullptr && option->cmsg_type == SCM_TIMESTAMP) {
    timeval time;
    memcpy(&time, CMSG_DATA(option), sizeof time);
    header.seconds = static_cast<uint32_t>(time.tv_sec);
    header.microseconds = static_cast<uint32_t>(time.tv_usec);
  }
  header.captured_size = static_cast<uint32_t>(part.iov_len);
  header.size = size;
  memcpy(record.data(), &header, sizeof header);
}

int32_t ReadPackets(int32_t capture, std::span<uint8_t> buffer, bool wait) {
  SocketWait next(capture, SocketWait::kToReceive);
  size_t written = 0;
  for (;;) {
    const int32_t size = NextSize(capture);
    if (size < 0) {
      if (size != -kWouldBlock) return size;
      if (written > 0 || !wait) return static_cast<int32_t>(written);
      const int32_t result = next.Wait();
      if (result != 0) return result;
      continue;
    }
    const std::span<uint8_t> room = buffer.subspan(written);
    const size_t needed =
        sizeof(PacketHeader) + std::min(static_cast<uint32_t>(size), kLongestPacket);
    if (needed > room.size() && written > 0) return static_cast<int32_t>(written);
    const size_t taken = std::min(needed, room.size());
    TakePacket(capture, static_cast<uint32_t>(size), room.first(taken));
    written += taken;
  }
}

}  // namespace

int32_t OpenCapture(const char* name, const char* interface_name, int32_t buffer_size) {
  base::Descriptor packets(socket(AF_PACKET, SOCK_RAW | SOCK_NONBLOCK | SOCK_CLOEXEC, 0));
  if (!packets || SetOption(packets.get(), SOL_SOCKET, SO_RCVBUF, buffer_size) != 0 ||
      SetOption(packets.get(), SOL_SOCKET, SO_TIMESTAMP, 1) != 0) {
    return ResultOf(-1);
  }
  const int32_t index = GetInterfaceIndex(interface_name);
  if (index < 0 && index != -kNotConfigured) return index;
  if (index > 0) {
    sockaddr_ll address = {};
    address.sll_family = AF_PACKET;
    address.sll_protocol = htons(ETH_P_ALL);
    address.sll_ifindex = index;
    if (bind(packets.get(), reinterpret_cast<const sockaddr*>(&address), sizeof address) != 0) {
      return ResultOf(-1);
    }
  }
  return SocketTable::Get().Add(std::move(packets), {.kind = SocketKind::kPackets, .name = name});
}

int32_t ReadCapture(int32_t capture, std::span<uint8_t> buffer, bool wait, bool* lost) {
  constexpr FileHeader kFileHeader;
  if (buffer.size() < sizeof kFileHeader) return -kInvalid;
  bool began;
  {
    SocketTable& table = SocketTable::Get();
    base::Lock hold(table.lock);
    Socket* const known = table.Find(capture);
    if (known == nullptr || known->kind != SocketKind::kPackets) return -kBadDescriptor;
    if (std::exchange(known->abort_pending, false)) return -kAborted;
    began = std::exchange(known->capture_began, true);
  }
  int32_t size = sizeof kFileHeader;
  if (began) {
    size = ReadPackets(capture, buffer, wait);
  } else {
    memcpy(buffer.data(), &kFileHeader, sizeof kFileHeader);
  }

  // Linux counts the lost packets from one reading of these statistics to the next.
  tpacket_stats statistics = {};
  socklen_t statistics_size = sizeof statistics;
  getsockopt(capture, SOL_PACKET, PACKET_STATISTICS, &statistics, &statistics_size);
  *lost = statistics.tp_drops > 0;
  return size;
}

int32_t AbortCapture(int32_t capture) { return AbortSocket(capture); }

}  // namespace platform
