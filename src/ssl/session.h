// One TLS session on a socket, from its handshake to its close, in steps that never wait. For one
// thread at a time.
#pragma once

#include <cstdint>
#include <optional>
#include <span>

#include "platform/net/socket.h"
#include "ssl/certificate_store.h"
#include "ssl/kit.h"
#include "ssl/socket_bio.h"
#include "ssl/verification.h"

namespace ssl {

struct Step {
  int32_t result;
  // If set, `result` is kWouldBlock: the step is to be repeated when the socket allows this.
  std::optional<platform::Transfer> awaits = std::nullopt;
};

class Session {
 public:
  // `verification` outlives it. Throws std::bad_alloc.
  Session(const Kit& kit, int32_t socket, Verification& verification);
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  // Both before the handshake.
  int32_t UseIdentity(const Identity& identity);
  int32_t CapVersion(int32_t version);

  Step Handshake();

  // The rest only after the handshake has succeeded.

  // At most one record at a time. Neither takes an empty span.
  Step Send(std::span<const uint8_t> data);
  Step Receive(std::span<uint8_t> buffer);
  // Whether Receive would end without a look at the socket.
  bool HasPending();
  // If the socket takes it at once.
  void SayGoodbye();

 private:
  // Makes one call of OpenSSL, which returns a positive number on success.
  Step Try(auto call);
  Step Explain(int result);

  Verification& verification_;
  SocketLink link_;
  const Owned<SSL> ssl_;
  // One that the session can't recover from: every step's result from then on.
  int32_t failure_ = 0;
  // What is in the record that the socket hasn't taken whole yet.
  Bytes begun_;
};

}  // namespace ssl
