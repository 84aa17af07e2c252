#include "ssl/kit.h"

#include <array>

#include "base/mutex.h"
#include "common_lib/frame/context_table.h"
#include "ssl/ssl_error.h"
#include "ssl/verification.h"

namespace ssl {
namespace {

// Gives out the numbers of the kits (Kit::id). The slot that was given back last is the next to be
// taken.
class InstanceIds {
 public:
  int32_t Take() EXCLUDES(lock_) {
    base::Lock hold(lock_);
    if (returned_count_ > 0) return kInUse | returned_[--returned_count_];
    return never_used_ < frame::kMostContexts ? kInUse | never_used_++ : kNoFreeInstance;
  }

  void GiveBack(int32_t id) EXCLUDES(lock_) {
    base::Lock hold(lock_);
    returned_[returned_count_++] = (id + kOneGeneration) & (kInUse - 1);
  }

 private:
  static constexpr int32_t kInUse = 1 << 24;
  static constexpr int32_t kOneGeneration = 1 << 16;

  base::Mutex lock_;
  std::array<int32_t, frame::kMostContexts> returned_ GUARDED_BY(lock_) = {};
  size_t returned_count_ GUARDED_BY(lock_) = 0;
  int32_t never_used_ GUARDED_BY(lock_) = 0;
};

constinit InstanceIds instance_ids;

// Sets everything that is the same for every connection: the TLS versions, the cipher suites, and
// the functions that judge a server's certificates.
Owned<SSL_CTX> MakeSettings() {
  // OpenSSL must not read the host's configuration. It must not free its data when the process
  // exits either, because threads may still use it.
  OPENSSL_init_ssl(OPENSSL_INIT_NO_LOAD_CONFIG | OPENSSL_INIT_NO_ATEXIT, nullptr);
  Owned<SSL_CTX> owner = OwnNew(SSL_CTX_new(TLS_client_method()));
  SSL_CTX* const settings = owner.get();

  SSL_CTX_set_min_proto_version(settings, TLS1_VERSION);
  SSL_CTX_set_max_proto_version(settings, TLS1_2_VERSION);
  // Level 0 refuses nothing by itself: the versions, the suites and externalCertChainVerify say
  // what is allowed. A higher level would also refuse a client's short key, and its signature in
  // TLS 1.0 and 1.1.
  SSL_CTX_set_security_level(settings, 0);
  if (!SSL_CTX_set_cipher_list(settings, "AES128-SHA:AES128-SHA256:AES256-SHA:AES256-SHA256")) {
    throw std::bad_alloc();
  }
  SSL_CTX_set_session_cache_mode(settings, SSL_SESS_CACHE_OFF);
  SSL_CTX_set_options(settings,
                      SSL_OP_NO_TICKET | SSL_OP_NO_RENEGOTIATION | SSL_OP_IGNORE_UNEXPECTED_EOF);
  SSL_CTX_set_mode(settings, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER |
                                 SSL_MODE_NO_AUTO_CHAIN);
  // With this, a record costs one system call. Without it, there would be one for its header and
  // one for the rest. A larger buffer would not help, because before each record OpenSSL moves
  // everything that it has read ahead.
  SSL_CTX_set_read_ahead(settings, 1);

  SSL_CTX_set_verify(settings, SSL_VERIFY_PEER, nullptr);
  SSL_CTX_set_cert_verify_callback(settings, externalCertChainVerify, nullptr);
  X509_STORE_set_get_issuer(SSL_CTX_get_cert_store(settings), findCertificateInStore);
  return owner;
}

}  // namespace

Kit::Kit() : settings_(MakeSettings()), id_(instance_ids.Take()) {}

Kit::~Kit() {
  if (id_ >= 0) instance_ids.GiveBack(id_);
}

}  // namespace ssl
