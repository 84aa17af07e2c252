// A connection's link to its server: the name lookup, the socket, TLS, and the waits for them.
//
// One thread first calls Resolve and then Connect. After that, one thread at a time may receive and
// one may send. Any thread may call Abort at any moment.
#pragma once

#include <atomic>
#include <cstdint>
#include <span>

#include "base/mutex.h"
#include "net/libnet/resolver/host_addresses.h"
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

  // Looks up the address of `host`. A host that is written as an address, such as "127.0.0.1",
  // needs no lookup and no pool.
  int32_t Resolve(int32_t pool, const char* host, int32_t timeout, int32_t retries);
  // Connects to the host that Resolve has found. If it has several addresses, this tries them one
  // after the other, each but the last for a few seconds at most. `tls` is null for plain TCP.
  // After a failure nothing is left open.
  int32_t Connect(const char* host, uint16_t port, const Tls* tls);

  // Says what the server that Connect has found is worth (net::RateServer).
  void RateServer(net::Rating rating) const;

  // Receives without waiting. Returns how many bytes have come, or 0 if there are none yet. In that
  // case, call Await. The end of the stream is a failure.
  int32_t Receive(std::span<uint8_t> room);
  // Sends without waiting. Returns how many bytes have been taken. If that is 0, call Await, and
  // then send the same bytes again.
  int32_t Send(std::span<const uint8_t> bytes);

  // Waits until the socket is ready, and then returns 1. Returns 0 if the deadline comes first. TLS
  // may hold received bytes that the socket doesn't report, so wait for bytes only after Receive
  // has returned 0.
  int32_t Await(Direction direction, platform::Deadline deadline);

  // Ends every call that waits, with net::kAborted, and makes all later ones fail with
  // KRO_YN_WEBSOCKET_ERROR_ABORTED.
  void Abort() EXCLUDES(lock_);
  // Returns KRO_YN_WEBSOCKET_ERROR_ABORTED after a call of Abort, and otherwise 0.
  int32_t CheckAbort() const;

 private:
  // Stores the new `id` in `place`, where Abort finds it. Returns a failure if `id` is one, or if
  // the link has been aborted.
  int32_t Expose(int32_t id, std::atomic<int32_t>* place) EXCLUDES(lock_);
  // Takes the id out of `place`, so that Abort no longer finds it, and returns it.
  int32_t Withdraw(std::atomic<int32_t>* place) EXCLUDES(lock_);
  int32_t ConnectToCurrent(uint16_t port);
  int32_t StartTls(const char* host, const Tls& tls);
  int32_t StopBlocking();
  void Close();

  // Guards changes of `aborted_`, `resolver_` and `socket_`. Abort holds it while it uses the two
  // ids, so neither can be closed in the meantime.
  base::Mutex lock_;
  std::atomic<bool> aborted_ = false;
  std::atomic<int32_t> resolver_ = kNone;
  std::atomic<int32_t> socket_ = kNone;

  static constexpr int32_t kNone = -1;
  net::HostAddresses addresses_;
  int32_t tls_ = kNone;
  net::Socket sets_[2];  // by Direction
};

}  // namespace KroYnWebSocket
