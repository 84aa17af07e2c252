// What its owner has loaded into a context: trusted roots and the client's identity. Safe from any
// thread; what a handshake has taken from here stays as it was, whatever is loaded meanwhile.
#pragma once

#include <memory_resource>
#include <optional>
#include <vector>

#include "base/mutex.h"
#include "ssl/ca_list.h"
#include "ssl/openssl_ptr.h"
#include "ssl/x509.h"

namespace ssl {

struct Identity {
  Owned<X509> certificate;  // null: the client stays anonymous
  // Null for a key that couldn't be read. Like a missing one, that fails only the handshake.
  std::optional<Owned<EVP_PKEY>> key;
};

class CertificateStore {
 public:
  explicit CertificateStore(std::pmr::memory_resource* memory) : roots_(memory) {}

  void AddRoot(Owned<X509> root) EXCLUDES(lock_);
  // Replaces what `parts` has, both in one step.
  void UpdateIdentity(Identity parts) EXCLUDES(lock_);
  void Clear() EXCLUDES(lock_);

  Identity identity() const EXCLUDES(lock_);
  std::vector<Bytes> RootsAsDer() const EXCLUDES(lock_);

  // Searches the roots in the order of their loading, then the CA list file as far as the
  // connection's `options` allow.
  TrustedIssuer FindIssuerOf(X509* certificate, uint32_t options) const EXCLUDES(lock_);

 private:
  mutable base::Mutex lock_;
  std::pmr::vector<Owned<X509>> roots_ GUARDED_BY(lock_);
  Identity identity_ GUARDED_BY(lock_);
};

}  // namespace ssl
