// Sockets with the coprocessor's numbers for families, options and flags.
//
// An id is the host's descriptor, but the platform keeps more about it: its name, its mode, its
// time-outs and who waits for it. So it is used only through these calls, and CloseSocket closes
// it, also where another header of this folder opened it. All calls are safe from any thread, and
// signals never end them.
//
// A call waits unless the socket is in non-blocking mode or the call has kDoNotWait. It then ends
// with -kWouldBlock, and so does a wait when the socket's time-out is over, also in Connect.
#pragma once

#include <sys/uio.h>

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

// An IPv4 address and port, both in network order.
struct SocketAddress {
  uint8_t length = 16;
  uint8_t family = 2;
  uint16_t port = 0;
  uint32_t address = 0;
  uint8_t zero[8] = {};
};
static_assert(sizeof(SocketAddress) == 16);

enum AddressFamily : int32_t { kInternet = 2 };
enum SocketType : int32_t { kStream = 1, kDatagram = 2, kRaw = 3 };

// Opens a socket. Other families give -kFamilyNotSupported, other types -kProtocolNotSupported. Of
// the name, which GetSocketInfo shows, 31 characters count.
int32_t OpenSocket(const char* name, int32_t family, int32_t type, int32_t protocol);

// Calls that wait for the socket end with -kBadDescriptor before the id can be given out again.
int32_t CloseSocket(int32_t socket);

// Every call that waits for the socket right now ends with -kAborted, and event sets that hold it
// report kAbortEvent once. The socket stays usable. -kNothingToAbort if nobody was waiting and no
// event set or resolver id watches it. A resolver id always gives 0.
int32_t AbortSocket(int32_t socket);
// The same, and so for every wait to come and every event set that the socket is added to: it
// doesn't matter whether the call that is meant has begun yet. What needs no wait still works.
int32_t AbortSocketForGood(int32_t socket);

int32_t Bind(int32_t socket, const SocketAddress& address);
int32_t Listen(int32_t socket, int32_t backlog);
// The new socket takes over the name, but neither mode nor time-outs. `peer` may be null.
int32_t Accept(int32_t socket, SocketAddress* peer);
// In non-blocking mode -kInProgress; event sets then report the socket as writable when the
// connection stands or has failed, and kPendingError tells which.
int32_t Connect(int32_t socket, const SocketAddress& address);
// 0 ends receiving, 1 sending, 2 both.
int32_t Shutdown(int32_t socket, int32_t how);
int32_t GetLocalAddress(int32_t socket, SocketAddress* address);
int32_t GetPeerAddress(int32_t socket, SocketAddress* address);

// Flags of the four calls below; all other bits are ignored. No call raises the broken-pipe signal.
enum MessageFlag : int32_t { kPeek = 0x2, kWaitForAll = 0x40, kDoNotWait = 0x80 };

// The number of bytes sent or received; 0 when the peer has closed a connection. `to` is null on a
// connected socket, `from` may always be. In blocking mode a stream takes all of the data unless a
// time-out or an abort comes between; what has been sent by then is the result. A call that gives
// such a short count for an abort leaves -kAborted to the next in its direction.
int32_t Send(int32_t socket, std::span<const uint8_t> data, int32_t flags,
             const SocketAddress* to = nullptr);
int32_t Receive(int32_t socket, std::span<uint8_t> buffer, int32_t flags,
                SocketAddress* from = nullptr);

// The same with data in several parts. `interface_index`, if given, becomes the index of the
// interface that the datagram came in on, or 0 unless kReportInterface is set on the socket.
int32_t SendParts(int32_t socket, std::span<const iovec> parts, int32_t flags,
                  const SocketAddress* to = nullptr);
int32_t ReceiveParts(int32_t socket, std::span<const iovec> parts, int32_t flags,
                     SocketAddress* from = nullptr, int32_t* interface_index = nullptr);

// Only the wait of such a call, for a caller that holds a lock while it tries with kDoNotWait and
// must not wait under it. 0 when it is worth another try.
enum class Transfer { kSend, kReceive };
int32_t AwaitSocket(int32_t socket, Transfer transfer);

// Options, by level. Values are 4 bytes, little-endian; kMulticastLifetime may have 1.
enum SocketOptionLevel : int32_t { kInternetLevel = 0, kTcpLevel = 6, kSocketLevel = 0xffff };
enum SocketOption : int32_t {
  // kSocketLevel
  kReuseAddress = 0x4,
  kBroadcast = 0x20,
  kReusePort = 0x200,
  kPendingError = 0x1007,    // read only, and reading clears it: an error number, 0 for none
  kSendTimeout = 0x1105,     // microseconds; 0 and less is no limit; counts for Connect too
  kReceiveTimeout = 0x1106,  // likewise; counts for Accept too
  kNonBlockingMode = 0x1200,
  kTrafficPolicy = 0x1201,    // only stored: -1 at first
  kTrafficPriority = 0x1203,  // only stored: 0 at first
  // kInternetLevel
  kOutgoingInterface = 9,  // write only: the index of the interface that all datagrams leave on
  kMulticastLifetime = 10,
  kReportInterface = 20,
  // kTcpLevel
  kNoDelay = 1,
};

// -kNoProtocolOption for what isn't listed above. The options 0x10000, 0x100000 and 0x8000000 of
// kSocketLevel, which DHCP sets, are accepted and do nothing.
int32_t SetSocketOption(int32_t socket, int32_t level, int32_t option, const void* value,
                        uint32_t size);
int32_t GetSocketOption(int32_t socket, int32_t level, int32_t option, void* value, uint32_t* size);

// What is known about a socket, event set or other id of this folder. Rates are always 0.
struct SocketInfo {
  char name[32];
  uint32_t reserved0;
  int32_t id;
  uint8_t kind;  // 1 TCP, 2 UDP, 3 raw, 7 ARP, 9 packets, 11 event set, 12 resolver id
  int8_t policy;
  int8_t priority;
  uint8_t reserved1;
  int32_t receive_queue;  // bytes waiting
  int32_t send_queue;
  uint32_t local_address;  // addresses and ports in network order
  uint32_t remote_address;
  uint16_t local_port;
  uint16_t remote_port;
  uint16_t local_virtual_port;
  uint16_t remote_virtual_port;
  int32_t tcp_state;  // 0 unless TCP; 1 closed, 2 opened, 3 listening, 4 SYN sent, 5 SYN received,
                      // 6 established, 7 and 8 FIN wait 1 and 2, 9 close wait, 10 closing,
                      // 11 last ACK, 12 time wait
  uint8_t owner;      // bit 0: the caller's own, always set
  uint8_t reserved2;
  uint8_t marks;  // 0x1 a call waits to receive, 0x2 to send; 0x20 non-blocking mode
  uint8_t reserved3;
  struct {
    int32_t send;
    int32_t receive;
  } rates[3];
  int32_t receive_buffer;
  int32_t send_buffer;
  uint8_t reserved4[52];
};
static_assert(sizeof(SocketInfo) == 160);

// Fills in the record of one socket, or of all with `socket` -1; returns how many. Without room for
// any it returns how many there are.
int32_t GetSocketInfo(int32_t socket, std::span<SocketInfo> records);

}  // namespace platform
