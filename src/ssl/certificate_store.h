// The certificates that a context's owner has loaded into it: trusted roots, and the client's own
// certificate with its key. Any thread may call all functions. A handshake that has begun keeps
// what it has taken from here, whatever is loaded meanwhile.
#pragma once

#include <memory_resource>
#include <optional>
#include <vector>

#include "base/mutex.h"
#include "ssl/ca_list.h"
#include "ssl/openssl_ptr.h"
#include "ssl/x509.h"

namespace ssl {

// What the client proves its identity with, if a server asks for that.
struct Identity {
  Owned<X509> certificate;  // null if the client has none
  // Has no value if no key was loaded, and is null if the loaded key can't be read. In both cases
  // the next handshake fails if there is a certificate.
  std::optional<Owned<EVP_PKEY>> key;
};

class CertificateStore {
 public:
  explicit CertificateStore(std::pmr::memory_resource* memory) : roots_(memory) {}

  void AddRoot(Owned<X509> root) EXCLUDES(lock_);
  // Replaces the certificate, the key or both, depending on what `parts` has. If it has both, every
  // handshake uses either the old pair or the new one.
  void UpdateIdentity(Identity parts) EXCLUDES(lock_);
  void Clear() EXCLUDES(lock_);

  Identity identity() const EXCLUDES(lock_);
  std::vector<Bytes> RootsAsDer() const EXCLUDES(lock_);

  // Searches for the trusted root that has issued a certificate: first among the loaded roots, then
  // in the CA list file. If `options` has KRO_SSL_OPTION_OWN_ISSUERS_ONLY, only the system's own
  // authorities in that file are considered.
  TrustedIssuer FindIssuerOf(X509* certificate, uint32_t options) const EXCLUDES(lock_);

 private:
  mutable base::Mutex lock_;
  std::pmr::vector<Owned<X509>> roots_ GUARDED_BY(lock_);
  Identity identity_ GUARDED_BY(lock_);
};

}  // namespace ssl
