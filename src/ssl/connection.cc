/*
 * Runs one TLS session at a time over a socket. Connect creates the session if needed and finishes
 * the handshake, after which Send and Receive are allowed. All three go through Drive, which gives
 * up the lock while it waits, so Close can end the session meanwhile. The waiting call learns of
 * that from `ended_sessions_`. `established_` is true only while `session_` has a value, so the
 * methods that test it need no second check.
 */
#include "ssl/connection.h"

#include <utility>

#include "net/libnet/socket.h"
#include "ssl/context.h"

namespace ssl {

Connection::Connection(Context& context, int32_t socket, std::string_view server_name)
    : kit_(context.kit),
      socket_(socket),
      reserve_(context.memory()),
      verification_{.context = context.number,
                    .store = context.store,
                    .server_name = std::pmr::string(server_name, context.memory())} {}

int32_t Connection::Drive(auto step) {
  const uint32_t ended_before = ended_sessions_;
  for (;;) {
    const Step done = step(*session_);
    if (!done.awaits) return done.result;

    int32_t waited;
    ++waiting_calls_;
    {
      base::Unlock release(lock_);
      waited = net::AwaitSocket(socket_, *done.awaits);
    }
    --waiting_calls_;
    if (waited < 0) return waited == net::kWouldBlock ? kWouldBlock : waited;
    // During the wait, the session may have been ended, and even replaced through another Connect.
    // `step` must not go on with the new one, and a look at `session_` alone wouldn't show the
    // change.
    if (ended_sessions_ != ended_before) return kKitFailure;
  }
}

int32_t Connection::Prepare() {
  Identity loaded = verification_.store.identity();
  session_.emplace(kit_, socket_, verification_);
  // Until a session has begun with a certificate, each new one takes what the store holds at that
  // time. From then on, `identity_` is used.
  const int32_t result = session_->UseIdentity(identity_.certificate ? identity_ : loaded);
  if (result < 0) {
    session_.reset();
  } else if (!identity_.certificate) {
    identity_ = std::move(loaded);
  }
  return result;
}

int32_t Connection::Connect() {
  base::Lock hold(lock_);
  // A call after kWouldBlock finds the session still there, and continues its handshake.
  int32_t result = session_ ? 0 : Prepare();
  if (result == 0) result = session_->CapVersion(version_);
  if (result == 0) result = Drive([](Session& session) { return session.Handshake(); });
  if (result == 0) established_ = true;
  return result;
}

// If 3000 of 5000 bytes are sent and the next wait gives kWouldBlock, the result is 3000. If
// nothing was sent, it is kWouldBlock.
int32_t Connection::Send(std::span<const uint8_t> data) {
  base::Lock hold(lock_);
  if (!established_) return kKitFailure;
  int32_t sent = 0;
  while (!data.empty()) {
    const int32_t result = Drive([data](Session& session) { return session.Send(data); });
    // An abort is returned even if some bytes were sent. Otherwise the caller would send the rest,
    // and wait again.
    if (result < 0) return result == kWouldBlock && sent > 0 ? sent : result;
    sent += result;
    data = data.subspan(result);
  }
  return sent;
}

int32_t Connection::Receive(std::span<uint8_t> buffer) {
  base::Lock hold(lock_);
  if (!established_) return kKitFailure;
  if (buffer.empty()) return 0;
  return Drive([buffer](Session& session) { return session.Receive(buffer); });
}

bool Connection::HasPending() {
  base::Lock hold(lock_);
  return established_ && session_->HasPending();
}

void Connection::EndSession() {
  // Only a finished handshake gets a goodbye, and exchange() keeps a second Close from using the
  // empty `session_`.
  if (std::exchange(established_, false)) session_->SayGoodbye();
  session_.reset();
  ++ended_sessions_;
}

void Connection::Close() {
  base::Lock hold(lock_);
  EndSession();
}

void Connection::CloseUnlessAwaited() {
  base::Lock hold(lock_);
  if (waiting_calls_ == 0) EndSession();
}

void Connection::ChangeOptions(uint32_t to_set, uint32_t to_clear) {
  base::Lock hold(lock_);
  verification_.options = (verification_.options | to_set) & ~to_clear;
}

void Connection::SetVersion(int32_t version) {
  base::Lock hold(lock_);
  version_ = version;
}

void Connection::SetCallback(KroSslVerifyCallback callback, void* argument) {
  base::Lock hold(lock_);
  verification_.callback = callback;
  verification_.callback_argument = argument;
}

uint32_t Connection::SessionNumber() {
  base::Lock hold(lock_);
  return session_ ? ended_sessions_ + 1 : 0;
}

void Connection::GetError(int32_t* error, uint32_t* faults) {
  base::Lock hold(lock_);
  *error = verification_.last_error;
  *faults = verification_.faults;
}

}  // namespace ssl
