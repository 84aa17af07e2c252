// A connection's way to its server: name lookup, socket, TLS, and the waits for them.
//
// Resolve and Connect come first, on one thread. Then one thread at a time may receive, and one
// send. Abort is for any thread at any moment.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "base/mutex.h"
#include "net/libnet/socket.h"
#include "platform/clock.h"

namespace KroYnWebSocket {

class Link {
 public:
  struct Tls {
    int32_t context;
    bool verify;
  };
  enum Direction { kToReceive, kToSend };

  Link() = default;
  ~Link() { Close(); }

  // A dotted address needs no lookup, and no pool.
  int32_t Resolve(int32_t pool, const char* host, int32_t timeout, int32_t retries);
  // To what was resolved; `tls` is null for plain TCP. A failure leaves nothing open.
  int32_t Connect(const char* host, uint16_t port, const Tls* tls);

  // These never wait. Each returns how many bytes it has moved, 0 if it has to be repeated after
  // Await; for a send, with the same bytes. The end of the stream is a failure.
  int32_t Receive(std::span<uint8_t> room);
  int32_t Send(std::span<const uint8_t> bytes);

  // 1 when the socket is ready, 0 when the deadline has come. TLS may hold bytes that the socket
  // doesn't announce, so wait to receive only after Receive has given 0.
  int32_t Await(Direction direction, platform::Deadline deadline);

  // Ends the waits of the calls above with net::kAborted, and makes them fail from now on.
  void Abort() EXCLUDES(lock_);
  // KRO_YN_WEBSOCKET_ERROR_ABORTED after that, else 0.
  int32_t CheckAbort() const;

 private:
  // Puts what an opening call has returned where Abort finds it.
  int32_t Expose(int32_t id, std::atomic<int32_t>* place) EXCLUDES(lock_);
  int32_t Withdraw(std::atomic<int32_t>* place) EXCLUDES(lock_);
  int32_t StartTls(const char* host, const Tls& tls);
  int32_t StopBlocking();
  void Close();

  // Abort holds it while it uses the two ids, which change only under it.
  base::Mutex lock_;
  std::atomic<bool> aborted_ = false;
  std::atomic<int32_t> resolver_ = kNone;
  std::atomic<int32_t> socket_ = kNone;

  static constexpr int32_t kNone = -1;
  KroNetSockaddrIn server_;
  int32_t tls_ = kNone;
  net::Socket sets_[2];  // by Direction
};

}  // namespace KroYnWebSocket
