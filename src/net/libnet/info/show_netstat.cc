#include <iterator>
#include <string>
#include <utility>

#include "net/libnet/info/printout.h"

namespace net {
namespace {

enum Kind : uint8_t {
  kTcp = 1,
  kUdp = 2,
  kRaw = 3,
  kUdpPeerToPeer = 6,
  kArp = 7,
  kEthernet = 9,
  kTcpPeerToPeer = 10,
  kEpoll = 11,
};

const char* KindName(uint8_t kind) {
  constexpr std::pair<Kind, const char*> kNames[] = {
      {kTcp, "tcp"},
      {kUdp, "udp"},
      {kRaw, "raw"},
      {kUdpPeerToPeer, "udp2p"},
      {kArp, "arp"},
      {kEthernet, "eth"},
      {kTcpPeerToPeer, "tcp2p"},
  };
  for (const auto& [known, name] : kNames) {
    if (known == kind) return name;
  }
  return nullptr;
}

void print_policy_and_priority(const KroNetSockInfo& socket, Printout& out) {
  const char* const kind = KindName(socket.kind);
  if (socket.kind == kEpoll) {
    out.Add("(epoll)        ");
  } else if (kind == nullptr) {
    out.Add("(0x%02x,%2d,%2d)", socket.kind, socket.policy, socket.priority);
  } else if (socket.policy == -1) {
    out.Add("(%5s,N/A,%2d) ", kind, socket.priority);
  } else {
    out.Add("(%5s,%3d,%2d) ", kind, socket.policy, socket.priority);
  }
}

void ShowMarks(const KroNetSockInfo& socket, Printout& out) {
  const auto mark = [](uint8_t bits, uint8_t bit) { return (bits & bit) != 0 ? '*' : '.'; };
  out.Add("%c%c%c%c%c-%c", mark(socket.owner, 0x1), mark(socket.marks, 0x1),
          mark(socket.marks, 0x2), mark(socket.marks, 0x4), mark(socket.marks, 0x8),
          mark(socket.marks, 0x20));
}

void ShowState(uint32_t state, Printout& out) {
  constexpr const char* kStates[] = {"UNKNOWN",    "CLOSED",       "OPENED",      "LISTEN",
                                     "SYN_SENT",   "SYN_RECEIVED", "ESTABLISHED", "FIN_WAIT_1",
                                     "FIN_WAIT_2", "CLOSE_WAIT",   "CLOSING",     "LAST_ACK",
                                     "TIME_WAIT"};
  if (state < std::size(kStates)) {
    out.Add(" %s", kStates[state]);
  } else {
    out.Add(" 0x%x", state);
  }
}

void print_address_port_vport(uint8_t kind, KroNetInAddr address, uint16_t port,
                              uint16_t virtual_port, Printout& out) {
  const auto port_text = [](uint16_t number) {
    return number == 0 ? "*" : std::to_string(kroNetNtohs(number));
  };
  std::string text = (address == 0 ? "*" : AddressText(address)) + ":" + port_text(port);
  if (kind == kUdpPeerToPeer || kind == kTcpPeerToPeer) text += ":v" + port_text(virtual_port);
  out.Add(" %-27s", text.c_str());
}

void ShowQueuesAndAddresses(const KroNetSockInfo& socket, Printout& out) {
  out.Add("  R-Q: %-6d/%-6d  S-Q: %-6d/%-6d\n", socket.receive_queue, socket.receive_buffer,
          socket.send_queue, socket.send_buffer);
  out.Add("  Local");
  print_address_port_vport(socket.kind, socket.local_address, socket.local_port,
                           socket.local_virtual_port, out);
  out.Add(" Remote");
  print_address_port_vport(socket.kind, socket.remote_address, socket.remote_port,
                           socket.remote_virtual_port, out);
  out.Add("\n");
}

}  // namespace

void show_socket(const KroNetSockInfo& socket, Printout& out) {
  out.Add("ID:%4d ", socket.id);
  print_policy_and_priority(socket, out);
  ShowMarks(socket, out);
  ShowState(socket.tcp_state, out);
  out.Add(" %s\n", socket.name);
  if (socket.kind == kArp || socket.kind == kEpoll) return;

  if (socket.kind != kEthernet) ShowQueuesAndAddresses(socket, out);
  const auto& rates = socket.rates;
  out.Add("  TX:%dbps/%dbps, %dvbps  RX:%dbps/%dbps, %dvbps\n", rates[0].send, rates[1].send,
          rates[2].send, rates[0].receive, rates[1].receive, rates[2].receive);
}

int32_t libnet_show_netstat(Pool& scratch, Printout& out) {
  constexpr int32_t kAllSockets = -1;
  int32_t count = kroNetGetSockInfo(kAllSockets, nullptr, 0, 0);
  if (count < 0) return count;
  const auto sockets = MakeArrayInPool<KroNetSockInfo>(scratch, count);
  if (count > 0) {
    if (!sockets) {
      out.Add("No libnet memory\n");
      return kPoolExhausted;
    }
    count = kroNetGetSockInfo(kAllSockets, sockets.get(), count, 0);
    if (count < 0) return count;
  }
  out.Add(count == 0 ? "No socket info\n" : "--- ID, type, [self/R/S/RE/SE//NB], ... ---\n");
  for (int32_t i = 0; i < count; ++i) show_socket(sockets[i], out);
  return 0;
}

}  // namespace net
