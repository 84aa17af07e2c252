// A TLS connection: a socket, the checks of its server, and the session that runs on it.
//
// Any thread may call all functions. OpenSSL allows only one thread at a time in a session, so each
// step is made under the connection's lock. While a call waits for the socket, it doesn't hold the
// lock.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "base/mutex.h"
#include "ssl/reserve.h"
#include "ssl/session.h"
#include "ssl/verification.h"

namespace ssl {

struct Context;

class Connection {
 public:
  Connection(Context& context, int32_t socket, std::string_view server_name);

  // The work of kroSslConnect.
  int32_t Connect() EXCLUDES(lock_);
  // The work of kroSslSend.
  int32_t Send(std::span<const uint8_t> data) EXCLUDES(lock_);
  // The work of kroSslRecv.
  int32_t Receive(std::span<uint8_t> buffer) EXCLUDES(lock_);
  // The work of kroSslHasPending.
  bool HasPending() EXCLUDES(lock_);
  // The work of kroSslClose.
  void Close() EXCLUDES(lock_);

  // Closes the connection, unless another thread's call waits for its socket. Called when the
  // connection is deleted. The destructor can't do it: it may run later, when the socket's id
  // already names another socket.
  void CloseUnlessAwaited() EXCLUDES(lock_);

  void ChangeOptions(uint32_t to_set, uint32_t to_clear) EXCLUDES(lock_);
  void SetVersion(int32_t version) EXCLUDES(lock_);
  void SetCallback(KroSslVerifyCallback callback, void* argument) EXCLUDES(lock_);
  void GetError(int32_t* error, uint32_t* faults) EXCLUDES(lock_);

  // Returns the number of the current session, counted from 1, or 0 if there is none.
  uint32_t SessionNumber() EXCLUDES(lock_);

  int32_t id = 0;

 private:
  // Begins a session, with the client's certificate if there is one.
  int32_t Prepare() REQUIRES(lock_);
  // Repeats `step(Session&)`, and waits for the socket in between without the lock, until the step
  // has a result or the wait fails.
  int32_t Drive(auto step) REQUIRES(lock_);
  // Tells the server that the connection ends, and ends the session.
  void EndSession() REQUIRES(lock_);

  const Kit& kit_;
  const int32_t socket_;
  const Reserve reserve_;

  base::Mutex lock_;
  Verification verification_ GUARDED_BY(lock_);
  int32_t version_ GUARDED_BY(lock_) = KRO_SSL_VERSION_ANY;
  // What the first session has used. Later sessions use the same, whatever is loaded meanwhile.
  Identity identity_ GUARDED_BY(lock_);
  std::optional<Session> session_ GUARDED_BY(lock_);
  bool established_ GUARDED_BY(lock_) = false;
  uint32_t ended_sessions_ GUARDED_BY(lock_) = 0;
  int32_t waiting_calls_ GUARDED_BY(lock_) = 0;  // how many calls are waiting for the socket
};

}  // namespace ssl
