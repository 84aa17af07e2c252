// A transport connects to a peer, which is a server or a proxy, and exchanges bytes with it. It
// looks up the peer's address, and has the socket, TLS, and a buffer for received bytes. It knows
// nothing about HTTP. The results are those of http/http_error.h, of the socket layer and of the
// SSL library.
//
// Its owner calls, in this order:
//
//   Configure, Resolve, Connect
//   Send and Peek               only to ask a proxy for a tunnel to a TLS server
//   PrepareTls, Handshake       only with TLS
//   Configure, Send, Peek and Receive, as often as needed
//   Close                       and then it can begin again
//
// In non-blocking mode, a step that would have to wait returns kWouldBlock, and must be called
// again with the same arguments. Otherwise it waits, and returns kTimedOut if that takes too long.
// After any other failure, the owner must call Close, unless GoToNextServer returns true.
//
// One thread at a time owns the transport. Any thread may call Abort and status() at any time.
#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <memory_resource>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/mutex.h"
#include "http/transport/epoll_handle.h"
#include "net/libnet/resolver/host_addresses.h"
#include "ssl/ssl.h"

namespace http {

// Times are microseconds.
struct TransportOptions {
  bool non_blocking = false;
  int32_t resolve_retries = 5;
  uint32_t resolve_timeout = 1'000'000;
  uint32_t connect_timeout = 30'000'000;
  uint32_t send_timeout = 120'000'000;
  uint32_t receive_timeout = 120'000'000;
  int32_t priority = -1;  // a negative one leaves the socket as it is
  int32_t policy = -1;    // a negative one leaves the socket as it is

  bool operator==(const TransportOptions&) const = default;
};

struct TlsOptions {
  int32_t context = 0;  // the SSL library's
  const char* server_name = nullptr;
  uint32_t option_bits = 0;  // exactly these bits of KroSslOption are set
  KroSslVerifyCallback verify = nullptr;
  void* verify_argument = nullptr;
  int32_t version = 0;
};

// The reason why a handshake has failed, as kroSslGetSslError gives it.
struct TlsError {
  int32_t error = 0;
  uint32_t detail = 0;
};

class Transport {
 public:
  // Takes the buffer from `memory`; it has at least 1 byte. Throws std::bad_alloc, which no other
  // function here does.
  Transport(std::pmr::memory_resource* memory, size_t buffer_size);
  ~Transport();
  Transport(const Transport&) = delete;
  Transport& operator=(const Transport&) = delete;

  // Sets the options for all later steps, on this socket and on later ones. If they are the same as
  // before, this makes no system call.
  int32_t Configure(const TransportOptions& options);
  const TransportOptions& options() const { return options_; }

  // Finds the peer's address. If `host` is a name, the lookup takes its memory from `net_pool`, a
  // pool of the socket layer.
  //
  // In non-blocking mode the lookup only makes progress while somebody waits on the epoll handle
  // that watches it (Watch). Resolve returns kWouldBlock until TakeLookupEnd has been called.
  int32_t Resolve(const char* host, uint16_t port, int32_t net_pool) EXCLUDES(lock_);

  // Takes the result of a non-blocking lookup, and returns it. Called when a wait has reported
  // KRO_NET_EPOLLDESCID.
  int32_t TakeLookupEnd();

  // Opens a socket and connects it to the resolved host. If that has several addresses, it tries
  // them one after the other. In blocking mode, it waits only a few seconds for each but the last.
  // In non-blocking mode, it leaves a silent address when TCP gives up, which takes two minutes.
  int32_t Connect() EXCLUDES(lock_);

  // Returns the server that Connect has found. Valid once Connect has succeeded.
  net::ServerId server() const { return addresses_.current_server(); }

  // Turns TLS on: from here to Close all bytes go through it. Returns kBadResponse if the peer has
  // already sent bytes that nobody has read. They came without protection, and must not be taken
  // for the server's.
  int32_t PrepareTls(const TlsOptions& options) EXCLUDES(lock_);

  // Performs the TLS handshake. Returns 0 when it is complete.
  int32_t Handshake() EXCLUDES(lock_);

  // Called after a failed connection or handshake. If that was the server's fault, and the host has
  // another address, closes the socket and returns true; Connect then begins with that address.
  bool GoToNextServer() EXCLUDES(lock_);

  // Sends as much of `data` as the socket takes at once, and returns the number of bytes. If
  // `no_delay` is set, they are sent immediately; otherwise they may wait to share a packet with
  // later bytes.
  int32_t Send(std::string_view data, bool no_delay);

  // Waits until `at_least` bytes are in the buffer or the peer has closed. Lets `bytes` refer to
  // all bytes in the buffer, and returns their number. They stay there until Consume, and `bytes`
  // is valid until the next call other than Consume. Returns kBufferTooSmall if the buffer can't
  // hold `at_least` bytes, and kNotConnected if there is no socket.
  //
  // A failure of the socket is returned by all later calls of Peek and Receive too. A caller that
  // has collected bytes can therefore deliver those first.
  int32_t Peek(std::string_view& bytes, size_t at_least = 1);

  // Removes `count` bytes from the front of the buffer.
  void Consume(size_t count);

  // Receives at least one byte, and as many as are there and `room` can take. Returns their number;
  // 0 means that the peer has closed, or that `room` is empty. Fails as Peek does.
  int32_t Receive(std::span<char> room);

  // Returns whether a Peek or Receive has found that the peer has closed.
  bool peer_has_closed() const { return receive_end_ == 0; }

  // Returns whether there are received bytes in the buffer or inside the SSL library. The socket no
  // longer reports them.
  bool HasBufferedBytes() const;

  // Returns whether the socket can serve another request: it is connected and not aborted, and the
  // peer has neither closed it nor sent anything that nobody has read.
  bool IsAlive() const;

  // Ends the lookup, TLS and the socket, if they exist. The options, an abort and the last TLS
  // error stay.
  void Close() EXCLUDES(lock_);

  // Aborts the transport, from any thread. A step that is waiting ends with net::kAborted, and an
  // epoll handle that watches the transport reports KRO_NET_EPOLLABORT. All later steps return
  // kAborted, even after Close, until ForgetAbort is called. An abort is therefore not lost if it
  // comes between two steps.
  void Abort() EXCLUDES(lock_);

  // Makes the transport usable again after an abort, and closes its socket if there was one. Called
  // before the next request uses it.
  void ForgetAbort() EXCLUDES(lock_);

  // Lets `handle` watch the transport. A wait on the handle then reports `id` when the running
  // lookup has ended, or, if none runs, when the socket has `events` (KRO_NET_EPOLLIN or
  // KRO_NET_EPOLLOUT). If there are bytes in the buffer, or if `caller_has_bytes` says that the
  // caller has buffered some itself, the socket counts as readable.
  //
  // Called after each step; if nothing has changed, this makes no system call. The new watch
  // replaces the previous one. A watch ends by itself when its lookup, its socket or its handle
  // ends.
  int32_t Watch(const std::shared_ptr<EpollHandle>& handle, int32_t id, uint32_t events,
                bool caller_has_bytes = false);

  // Ends the watch, if there is one.
  void Unwatch();

  struct Status {
    int32_t socket = -1;
    int32_t resolver = -1;
    int32_t tls = 0;     // the SSL library's connection, or 0
    TlsError tls_error;  // of the last Handshake
    bool aborted = false;
    bool established = false;  // TCP is connected, and the peer hasn't closed
  };
  Status status() const EXCLUDES(lock_);

  // Sets the error that status() returns. This is for failures before the handshake, for example if
  // a proxy refuses the tunnel.
  void SetTlsError(TlsError error) EXCLUDES(lock_);

 private:
  int32_t StartLookup(const char* host, int32_t net_pool) EXCLUDES(lock_);
  void EndLookup() EXCLUDES(lock_);
  int32_t OpenSocket() EXCLUDES(lock_);
  int32_t ConnectToCurrent() EXCLUDES(lock_);
  bool IsServersFault() const;
  int32_t ApplyOptions();
  int32_t ReceiveOnce(std::span<char> room);
  int32_t ResultOfStep(int32_t result) const;
  void Set(int32_t& id, int32_t value) EXCLUDES(lock_);

  // Protects the ids of the socket, the resolver and the TLS connection. Only the owner changes
  // them, under the lock, so it may read them without the lock. It clears an id before it closes
  // the socket, resolver or TLS connection. Another thread that holds the lock therefore never
  // finds an id that has already been given to somebody else.
  mutable base::Mutex lock_;
  int32_t socket_ = -1;    // changed by Set
  int32_t resolver_ = -1;  // changed by Set
  int32_t tls_ = 0;        // changed by Set
  TlsError tls_error_ GUARDED_BY(lock_);
  std::atomic<bool> aborted_ = false;  // set under the lock

  TransportOptions options_;
  bool no_delay_ = false;  // the socket's present setting
  uint16_t port_ = 0;      // in network order
  net::HostAddresses addresses_;
  // Whether a TLS handshake has proven that the right server is at the peer's address. If none has,
  // Close drops the address from the DNS cache: the host may have moved, or a router whose own line
  // is down may have given its own address for every name.
  bool peer_is_proven_ = false;
  std::optional<int32_t> lookup_result_;
  EpollWatch watch_;

  std::pmr::vector<char> buffer_;
  std::string_view unread_;             // the bytes in the buffer that nobody has consumed
  bool wants_more_ = false;             // the last Peek has found too few of them
  std::optional<int32_t> receive_end_;  // why nothing more can come: 0 if the peer has closed
};

}  // namespace http
