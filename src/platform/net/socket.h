// Sockets, with the coprocessor's numbers for families, options and flags.
//
// The id of a socket is Linux's descriptor, but the platform keeps more about it: its name, its
// mode, its time-outs and who waits for it. Use it only with the functions of this folder, and
// close it with CloseSocket, which also closes the ids that other headers of this folder return.
// Any thread may call these functions, and signals don't interrupt them.
//
// By default a call waits until the socket is ready. If the socket is in non-blocking mode or the
// call has the flag kDoNotWait, it returns -kWouldBlock instead. It also returns -kWouldBlock if
// the socket's time-out passes before the socket is ready. Time-outs run in real time.
#pragma once

#include <sys/uio.h>

#include <cstdint>
#include <span>

#include "platform/errors.h"

namespace platform {

// An IPv4 address and a port, in network order.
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

// Opens a socket and returns its id. GetSocketInfo shows the first 31 characters of its name.
// Returns -kFamilyNotSupported for a family that isn't listed above, and -kProtocolNotSupported for
// a type that isn't.
int32_t OpenSocket(const char* name, int32_t family, int32_t type, int32_t protocol);

// Closes a socket, or any other id of this folder. Calls of other threads that wait for it end with
// -kBadDescriptor. CloseSocket returns after the last of them, so none of them can mistake a new
// socket with the same id for the old one.
int32_t CloseSocket(int32_t socket);

// Ends the calls that are waiting for the socket: they return -kAborted. Event sets that the socket
// is in report kAbortEvent once. The socket stays usable. Returns -kNothingToAbort if no call was
// waiting and no event set or resolver id watches the socket. For a resolver id it always succeeds.
int32_t AbortSocket(int32_t socket);
// Does what AbortSocket does, and also ends every later wait for the socket. The caller therefore
// doesn't need to know whether the call that it wants to end has begun yet. Calls that don't have
// to wait still work.
int32_t AbortSocketForGood(int32_t socket);

int32_t Bind(int32_t socket, const SocketAddress& address);
int32_t Listen(int32_t socket, int32_t backlog);
// Waits for a connection and returns a new socket for it, which has the same name, but not the mode
// and the time-outs. `peer` becomes the other side's address, and may be null.
int32_t Accept(int32_t socket, SocketAddress* peer);
// Connects the socket. In non-blocking mode the call returns -kInProgress immediately. Event sets
// then report kWritable when the socket is connected or the connection has failed, and the option
// kPendingError shows which of the two.
int32_t Connect(int32_t socket, const SocketAddress& address);
// Ends receiving (`how` is 0), sending (1) or both (2).
int32_t Shutdown(int32_t socket, int32_t how);

int32_t GetLocalAddress(int32_t socket, SocketAddress* address);
int32_t GetPeerAddress(int32_t socket, SocketAddress* address);

// The flags for sending and receiving. All other bits are ignored.
enum MessageFlag : int32_t {
  kPeek = 0x2,         // what is received stays there for the next call
  kWaitForAll = 0x40,  // a stream is received until the buffer is full
  kDoNotWait = 0x80
};

// Sends `data` and returns how many bytes were sent. `to` is null if the socket is connected. On a
// stream the call waits until all of the data is sent, if it may wait at all. If a time-out or an
// abort ends it before that, it returns how many bytes were sent by then; after an abort, the next
// call that sends returns -kAborted. A closed connection raises no signal.
int32_t Send(int32_t socket, std::span<const uint8_t> data, int32_t flags,
             const SocketAddress* to = nullptr);
// Receives into `buffer` and returns how many bytes have come, or 0 if the peer has closed the
// connection. `from` becomes the sender's address, and may be null. If an abort ends the call when
// some bytes have come, it returns their number, and the next call that receives returns -kAborted.
int32_t Receive(int32_t socket, std::span<uint8_t> buffer, int32_t flags,
                SocketAddress* from = nullptr);

// Does what Send does, with data from several buffers.
int32_t SendParts(int32_t socket, std::span<const iovec> parts, int32_t flags,
                  const SocketAddress* to = nullptr);
// Does what Receive does, with several buffers. If `interface_index` isn't null, it becomes the
// index of the interface that the datagram came in on, or 0 if the socket's option kReportInterface
// isn't set.
int32_t ReceiveParts(int32_t socket, std::span<const iovec> parts, int32_t flags,
                     SocketAddress* from = nullptr, int32_t* interface_index = nullptr);

enum class Transfer { kSend, kReceive };
// Waits until the socket can send or receive, and returns 0. This is for a caller that must not
// wait while it holds a lock: it sends or receives with kDoNotWait under the lock, and if that
// returns -kWouldBlock, it waits here without the lock and tries again.
int32_t AwaitSocket(int32_t socket, Transfer transfer);

enum SocketOptionLevel : int32_t { kInternetLevel = 0, kTcpLevel = 6, kSocketLevel = 0xffff };
// The options of each level. A value has 4 bytes, little-endian; that of kMulticastLifetime may
// also have one.
enum SocketOption : int32_t {
  // kSocketLevel
  kReuseAddress = 0x4,
  kBroadcast = 0x20,
  kReusePort = 0x200,
  kPendingError = 0x1007,    // read only, and reading clears it: an error number, 0 for none
  kSendTimeout = 0x1105,     // microseconds, also for Connect; 0 or less means no time-out
  kReceiveTimeout = 0x1106,  // microseconds, also for Accept; 0 or less means no time-out
  kNonBlockingMode = 0x1200,
  kTrafficPolicy = 0x1201,    // is stored, but has no effect; -1 at first
  kTrafficPriority = 0x1203,  // is stored, but has no effect; 0 at first
  // kInternetLevel
  // Write only: the index of the only interface that datagrams leave on and come in on.
  kOutgoingInterface = 9,
  kMulticastLifetime = 10,
  kReportInterface = 20,
  // kTcpLevel
  kNoDelay = 1,
};

// Sets an option. Returns -kNoProtocolOption if it isn't listed above. The options 0x10000,
// 0x100000 and 0x8000000 of kSocketLevel are accepted too, but have no effect.
int32_t SetSocketOption(int32_t socket, int32_t level, int32_t option, const void* value,
                        uint32_t size);
// Reads an option. `*size` is the size of the buffer before the call, and the value's size after
// it. Returns -kNoProtocolOption if the option isn't listed above.
int32_t GetSocketOption(int32_t socket, int32_t level, int32_t option, void* value, uint32_t* size);

// Everything about a socket, an event set or another id of this folder. The rates are always 0.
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

// Fills in the record of one socket, or of all if `socket` is -1, and returns how many it has
// filled in. If `records` is empty, it returns how many there are.
int32_t GetSocketInfo(int32_t socket, std::span<SocketInfo> records);

}  // namespace platform
