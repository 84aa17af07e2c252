// One TLS session on a socket, from its handshake to its close. Its steps never wait; the
// connection does (connection.h). One thread at a time uses it.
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

// The result of a step.
struct Step {
  int32_t result;
  // Set if the step couldn't be finished: it has to be repeated when the socket can send, or when
  // it has received something. `result` is then kWouldBlock.
  std::optional<platform::Transfer> awaits = std::nullopt;
};

class Session {
 public:
  // `verification` must outlive the session. Throws std::bad_alloc.
  Session(const Kit& kit, int32_t socket, Verification& verification);
  Session(const Session&) = delete;
  Session& operator=(const Session&) = delete;

  // Sets the client's certificate and key. Called before the handshake. Returns kNotFound if there
  // is a certificate without a key, and kKitFailure if they can't be used.
  int32_t UseIdentity(const Identity& identity);

  // Sets the highest TLS version that is offered, a KroSslVersion. Called before the handshake.
  int32_t CapVersion(int32_t version);

  Step Handshake();

  // Sends the beginning of `data`, at most one record (16 KB), and returns how much that was.
  // `data` is not empty. Called after the handshake.
  Step Send(std::span<const uint8_t> data);

  // Receives at most one record, and returns the number of bytes, or 0 if the server has closed the
  // connection. `buffer` is not empty. Called after the handshake.
  Step Receive(std::span<uint8_t> buffer);

  // Returns whether Receive would have a result without reading from the socket. Called after the
  // handshake.
  bool HasPending();

  // Tells the server that the connection ends, if the socket can send that at once. Called after
  // the handshake.
  void SayGoodbye();

 private:
  // Makes one call of OpenSSL, which returns a positive number on success.
  Step Try(auto call);
  // Finds out why a call of OpenSSL has returned `result`, which isn't positive.
  Step Explain(int result);

  Verification& verification_;
  SocketLink link_;
  const Owned<SSL> ssl_;
  // The failure that has ended the session, or 0. All later steps return it.
  int32_t failure_ = 0;
  // The data of a record that OpenSSL has begun to send, but that the socket hasn't completely
  // taken yet. The next Send must begin with the same bytes.
  Bytes begun_;
};

}  // namespace ssl
