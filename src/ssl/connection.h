// A TLS connection: a socket, what is asked of its server, and the session that runs on it.
//
// Safe from any thread. OpenSSL allows only one thread in a session, so each step is made under the
// connection's lock; the waits between the steps are made without it.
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

  int32_t Connect() EXCLUDES(lock_);
  int32_t Send(std::span<const uint8_t> data) EXCLUDES(lock_);
  int32_t Receive(std::span<uint8_t> buffer) EXCLUDES(lock_);
  bool HasPending() EXCLUDES(lock_);
  void Close() EXCLUDES(lock_);
  // The destructor sends nothing: by then the socket's id may be somebody else's.
  void CloseUnlessAwaited() EXCLUDES(lock_);

  void ChangeOptions(uint32_t to_set, uint32_t to_clear) EXCLUDES(lock_);
  void SetVersion(int32_t version) EXCLUDES(lock_);
  void SetCallback(KroSslVerifyCallback callback, void* argument) EXCLUDES(lock_);
  void GetError(int32_t* error, uint32_t* faults) EXCLUDES(lock_);

  // 0 without a session.
  uint32_t SessionNumber() EXCLUDES(lock_);

  int32_t id = 0;

 private:
  int32_t Prepare() REQUIRES(lock_);
  // Repeats `step(Session&)` until it has a result or the wait for the socket fails.
  int32_t Drive(auto step) REQUIRES(lock_);
  void EndSession() REQUIRES(lock_);

  const Kit& kit_;
  const int32_t socket_;
  const Reserve reserve_;

  base::Mutex lock_;
  Verification verification_ GUARDED_BY(lock_);
  int32_t version_ GUARDED_BY(lock_) = KRO_SSL_VERSION_ANY;
  Identity identity_ GUARDED_BY(lock_);  // the first that was used stays
  std::optional<Session> session_ GUARDED_BY(lock_);
  bool established_ GUARDED_BY(lock_) = false;
  uint32_t ended_sessions_ GUARDED_BY(lock_) = 0;
  int32_t waiting_calls_ GUARDED_BY(lock_) = 0;
};

}  // namespace ssl
