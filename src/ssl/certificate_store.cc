/*
 * Guards the loaded roots and the client's identity with one lock. Each method holds it for its
 * work on these members, and the search of the CA list runs without it. identity() hands out
 * further references, so a later Clear or UpdateIdentity doesn't free what a handshake holds.
 */
#include "ssl/certificate_store.h"

#include <utility>

#include "ssl/ssl.h"

namespace ssl {

void CertificateStore::AddRoot(Owned<X509> root) {
  base::Lock hold(lock_);
  roots_.push_back(std::move(root));
}

void CertificateStore::UpdateIdentity(Identity parts) {
  base::Lock hold(lock_);
  if (parts.certificate) identity_.certificate = std::move(parts.certificate);
  if (parts.key) identity_.key = std::move(parts.key);
}

void CertificateStore::Clear() {
  base::Lock hold(lock_);
  roots_.clear();
  // clear() keeps the vector's array, so this asks for its memory to go back to the pool.
  roots_.shrink_to_fit();
  identity_ = {};
}

Identity CertificateStore::identity() const {
  base::Lock hold(lock_);
  Identity copy = {Share(identity_.certificate.get()), std::nullopt};
  // A key that is present but null must stay different from no key at all.
  if (identity_.key) copy.key = Share(identity_.key->get());
  return copy;
}

std::vector<Bytes> CertificateStore::RootsAsDer() const {
  base::Lock hold(lock_);
  std::vector<Bytes> all;
  for (const Owned<X509>& root : roots_) all.push_back(DerOf(root.get()));
  return all;
}

TrustedIssuer CertificateStore::FindIssuerOf(X509* certificate, uint32_t options) const {
  IssuerSearch search(certificate);
  {
    base::Lock hold(lock_);
    for (const Owned<X509>& root : roots_) {
      if (search.Try(root.get(), nullptr)) return std::move(search.found);
    }
  }
  const bool own_only = (options & KRO_SSL_OPTION_OWN_ISSUERS_ONLY) != 0;
  SearchListedCas(search, own_only ? KRO_SSLCERT_ISSUER_KRO : INT32_MAX);
  return std::move(search.found);
}

}  // namespace ssl
