#include "ssl/session.h"

#include <openssl/err.h>

#include <algorithm>
#include <string>

#include "base/text.h"

namespace ssl {
namespace {

// Returns whether the name is sent to the server in the handshake. RFC 6066 doesn't allow addresses
// there.
bool IsHostName(std::string_view name) {
  return !name.empty() && name.size() <= TLSEXT_MAXLEN_host_name && !IsAddress(name);
}

int32_t ResultOfKitError(unsigned long error) {
  const int reason = ERR_GET_REASON(error);
  if (reason == ERR_R_MALLOC_FAILURE) return kOutOfMemory;
  const bool is_alert = ERR_GET_LIB(error) == ERR_LIB_SSL && reason >= SSL_AD_REASON_OFFSET &&
                        reason <= SSL_AD_REASON_OFFSET + UINT8_MAX;
  return is_alert ? kAlert : kKitFailure;
}

// Returns whether OpenSSL has received a part of a record, and the rest is missing.
bool IsInsideRecord(const SSL* ssl) {
  return SSL_has_pending(ssl) || std::string_view(SSL_rstate_string(ssl)) == "RB";
}

}  // namespace

Session::Session(const Kit& kit, int32_t socket, Verification& verification)
    : verification_(verification), link_{socket}, ssl_(OwnNew(SSL_new(kit.settings()))) {
  verification_.verdict = 0;
  BIO* const bio = MakeSocketBio(link_).release();
  SSL_set_bio(ssl_.get(), bio, bio);
  const std::string name(base::WithoutLastDot(verification_.server_name));
  if (!SSL_set_app_data(ssl_.get(), &verification_) ||
      (IsHostName(name) && !SSL_set_tlsext_host_name(ssl_.get(), name.c_str()))) {
    throw std::bad_alloc();
  }
}

int32_t Session::UseIdentity(const Identity& identity) {
  if (!identity.certificate) return 0;
  if (!identity.key) return kNotFound;
  const bool usable =
      *identity.key && SSL_use_cert_and_key(ssl_.get(), identity.certificate.get(),
                                            identity.key->get(), nullptr, /*override=*/1);
  return usable ? 0 : kKitFailure;
}

int32_t Session::CapVersion(int32_t version) {
  switch (version) {
    case KRO_SSL_VERSION_ANY:
      return 0;
    case KRO_SSL_VERSION_SSL_3_0:
      return kKitFailure;
    case KRO_SSL_VERSION_TLS_1_0:
    case KRO_SSL_VERSION_TLS_1_1:
      SSL_set_max_proto_version(ssl_.get(),
                                version == KRO_SSL_VERSION_TLS_1_0 ? TLS1_VERSION : TLS1_1_VERSION);
      return 0;
    default:
      return kInvalid;
  }
}

Step Session::Try(auto call) {
  if (failure_ != 0) return {failure_};
  // Otherwise, OpenSSL would mistake an old error of this thread for one of this call.
  ERR_clear_error();
  const int result = call();
  return result > 0 ? Step{result} : Explain(result);
}

Step Session::Explain(int result) {
  switch (SSL_get_error(ssl_.get(), result)) {
    case SSL_ERROR_WANT_READ:
      return {kWouldBlock, platform::Transfer::kReceive};
    case SSL_ERROR_WANT_WRITE:
      return {kWouldBlock, platform::Transfer::kSend};
    case SSL_ERROR_ZERO_RETURN:
      if (link_.ended && IsInsideRecord(ssl_.get())) return {failure_ = kKitFailure};
      return {kPeerClosed};
    case SSL_ERROR_SYSCALL:
      // The session continues: after a send that was refused, the server's answer can still be
      // read.
      return {link_.error != 0 ? link_.error : kPeerClosed};
    default:
      failure_ = ResultOfKitError(ERR_peek_error());
      return {failure_};
  }
}

Step Session::Handshake() {
  const Step step = Try([this] { return SSL_connect(ssl_.get()); });
  if (step.result > 0) return {0};
  if (verification_.verdict < 0) {
    failure_ = verification_.verdict;
  } else if (step.awaits) {
    return step;
  } else {
    failure_ = step.result;
  }
  return {failure_};
}

Step Session::Send(std::span<const uint8_t> data) {
  const size_t most = begun_.empty() ? SSL3_RT_MAX_PLAIN_LENGTH : begun_.size();
  data = data.first(std::min(data.size(), most));
  // OpenSSL would first send the rest of the old record, and then say that the new data was sent.
  if (failure_ == 0 && !begun_.empty() && !std::ranges::equal(data, begun_)) return {kInvalid};
  const Step step =
      Try([&] { return SSL_write(ssl_.get(), data.data(), static_cast<int>(data.size())); });
  if (step.result > 0) {
    begun_.clear();
  } else if (begun_.empty()) {
    begun_.assign(data.begin(), data.end());
  }
  return step;
}

Step Session::Receive(std::span<uint8_t> buffer) {
  const Step step =
      Try([&] { return SSL_read(ssl_.get(), buffer.data(), static_cast<int>(buffer.size())); });
  return step.result == kPeerClosed ? Step{0} : step;
}

bool Session::HasPending() {
  if (failure_ != 0 || (SSL_get_shutdown(ssl_.get()) & SSL_RECEIVED_SHUTDOWN) != 0) return true;
  if (!SSL_has_pending(ssl_.get())) return false;
  // That may be only the beginning of a record. It doesn't count, because the socket will report
  // the rest.
  link_.muted = true;
  uint8_t byte;
  const Step step = Try([&] { return SSL_peek(ssl_.get(), &byte, 1); });
  link_.muted = false;
  return !step.awaits;
}

void Session::SayGoodbye() {
  Try([this] { return SSL_shutdown(ssl_.get()); });
}

}  // namespace ssl
