// One connection's way to its peer: lookup, socket, TLS, and the buffer that received bytes wait
// in. It knows nothing of HTTP. Results: http/http_error.h, and those of the socket layer and the
// SSL library.
//
//   Configure, Resolve, Connect, [a tunnel's Send and Peek], [PrepareTls, Handshake],
//   any number of Configure, Send, Peek and Receive, Close, and from the start again
//
// A step that would have to wait gives kWouldBlock in non-blocking mode, and is called again with
// the same arguments; otherwise it waits, and gives kTimedOut when its time is over. After any
// other failure the owner closes.
//
// One thread at a time owns it. Abort and status() are for any thread at any time.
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
#include "net/libnet/address.h"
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
  int32_t priority = -1;  // negative: the socket keeps what it has
  int32_t policy = -1;    // likewise

  bool operator==(const TransportOptions&) const = default;
};

struct TlsOptions {
  int32_t context = 0;  // of the SSL library
  const char* server_name = nullptr;
  uint32_t option_bits = 0;  // all others are cleared
  KroSslVerifyCallback verify = nullptr;
  void* verify_argument = nullptr;
  int32_t version = 0;
};

struct TlsError {
  int32_t error = 0;
  uint32_t detail = 0;
};

class Transport {
 public:
  // The buffer comes from `memory`, and is at least 1 byte. Throws std::bad_alloc; nothing else
  // here does.
  Transport(std::pmr::memory_resource* memory, size_t buffer_size);
  ~Transport();
  Transport(const Transport&) = delete;
  Transport& operator=(const Transport&) = delete;

  // For all later steps, on this socket and the next. Costs nothing if nothing changes.
  int32_t Configure(const TransportOptions& options);
  const TransportOptions& options() const { return options_; }

  // Finds the peer's address. The resolver, if `host` needs one, lives in the socket layer's pool
  // `net_pool`. In non-blocking mode the lookup goes on inside the waits of the handle that watches
  // it, and the result stays kWouldBlock until TakeLookupEnd.
  int32_t Resolve(const char* host, uint16_t port, int32_t net_pool) EXCLUDES(lock_);
  // For who has got KRO_NET_EPOLLDESCID from the wait. Returns how the lookup has ended.
  int32_t TakeLookupEnd();

  // Opens a socket and connects it to the resolved address.
  int32_t Connect() EXCLUDES(lock_);

  // From here to Close all bytes go through TLS. kBadResponse if plain ones wait unread: they would
  // pass for the server's.
  int32_t PrepareTls(const TlsOptions& options) EXCLUDES(lock_);
  int32_t Handshake() EXCLUDES(lock_);

  // Sends once and returns how many bytes went. With `no_delay` they don't wait for more.
  int32_t Send(std::string_view data, bool no_delay);

  // Receiving. kNotConnected without a socket. A failure is given again by every later call, so a
  // caller that has gathered bytes may deliver those first.
  //
  // Shows all buffered bytes, and returns their number, once there are `at_least` or the peer has
  // closed. They stay valid until the next call other than Consume. kBufferTooSmall if the buffer
  // can't hold so many.
  int32_t Peek(std::string_view& bytes, size_t at_least = 1);
  void Consume(size_t count);
  // Takes what is there, at least a byte, but doesn't wait to fill `room`. 0: the peer has closed,
  // or `room` is empty.
  int32_t Receive(std::span<char> room);
  // A receive has met the end.
  bool peer_has_closed() const { return receive_end_ == 0; }
  // Bytes have left the socket and wait here or inside TLS.
  bool HasBufferedBytes() const;

  // Whether another exchange can begin: it is connected, not aborted, and the peer has neither
  // closed nor sent anything that is unread.
  bool IsAlive() const;

  // Ends the lookup, TLS and the socket, as far as they exist. Keeps the options, an abort and the
  // last TLS error.
  void Close() EXCLUDES(lock_);

  // A step that waits ends with net::kAborted, and a handle that watches reports
  // KRO_NET_EPOLLABORT. Every later step gives kAborted, also after Close, until ForgetAbort: so
  // no abort is lost between two steps.
  void Abort() EXCLUDES(lock_);
  // For the next user. Closes if there was an abort.
  void ForgetAbort() EXCLUDES(lock_);

  // From now on the waits of `handle` report under `id` when the running lookup has ended or, if
  // there is none, when the socket has `events` (KRO_NET_EPOLLIN or KRO_NET_EPOLLOUT). Bytes
  // buffered here count as readable, and so do those that the caller has (`caller_has_bytes`).
  //
  // Replaces the watch before, and is meant to be called after each step: it makes no system call
  // if nothing changes. A watch ends by itself with its lookup, its socket or its handle.
  int32_t Watch(const std::shared_ptr<EpollHandle>& handle, int32_t id, uint32_t events,
                bool caller_has_bytes = false);
  void Unwatch();

  struct Status {
    int32_t socket = -1;
    int32_t resolver = -1;
    int32_t tls = 0;     // the SSL library's connection
    TlsError tls_error;  // of the last handshake step
    bool aborted = false;
    bool established = false;  // by TCP's state: the peer hasn't closed
  };
  Status status() const EXCLUDES(lock_);
  // For a failure on the way to the handshake, such as a refused tunnel.
  void SetTlsError(TlsError error) EXCLUDES(lock_);

 private:
  int32_t StartLookup(const char* host, int32_t net_pool) EXCLUDES(lock_);
  void EndLookup() EXCLUDES(lock_);
  int32_t OpenSocket() EXCLUDES(lock_);
  int32_t ApplyOptions();
  int32_t ReceiveOnce(std::span<char> room);
  int32_t ResultOfStep(int32_t result) const;
  void Set(int32_t& id, int32_t value) EXCLUDES(lock_);

  // Only the owner changes the three ids, under the lock, and before it closes them. So the owner
  // reads them freely, and who holds the lock never meets an id that has been given out again.
  mutable base::Mutex lock_;
  int32_t socket_ = -1;
  int32_t resolver_ = -1;
  int32_t tls_ = 0;
  TlsError tls_error_ GUARDED_BY(lock_);
  std::atomic<bool> aborted_ = false;  // set under the lock

  TransportOptions options_;
  bool no_delay_ = false;  // as the socket has it
  KroNetSockaddrIn peer_;
  std::optional<int32_t> lookup_result_;
  EpollWatch watch_;

  std::pmr::vector<char> buffer_;
  std::string_view unread_;             // in the buffer
  bool wants_more_ = false;             // a Peek has found them too few
  std::optional<int32_t> receive_end_;  // 0: the peer has closed; else the failure
};

}  // namespace http
