// Turns the texts and bytes of certificates and keys into OpenSSL's objects, and back. The result
// is null if something can't be read. If there is no memory, the functions may throw
// std::bad_alloc.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "ssl/openssl_ptr.h"

namespace ssl {

using Bytes = std::vector<uint8_t>;

// Decodes the bytes of a PEM text: the part between its "-----BEGIN" line and its "-----END" line.
// The result is empty if there are no such lines.
Bytes kroPemToDer(std::string_view pem);

Owned<X509> CertificateFromDer(std::span<const uint8_t> der);
inline Owned<X509> CertificateFromPem(std::string_view pem) {
  return CertificateFromDer(kroPemToDer(pem));
}
// Reads a private key. One that is encrypted can't be read, since nobody is asked for a password.
Owned<EVP_PKEY> KeyFromPem(std::string_view pem);

inline bool HasSubject(const X509* certificate, const X509_NAME* name) {
  return X509_NAME_cmp(X509_get_subject_name(certificate), name) == 0;
}

// Returns whether the certificate is a root with that name. A root names itself as its issuer; any
// other certificate doesn't count as one, even if it is in a list of trusted ones.
inline bool IsRootNamed(const X509* certificate, const X509_NAME* name) {
  return HasSubject(certificate, name) &&
         HasSubject(certificate, X509_get_issuer_name(certificate));
}

inline bool IsSignedBy(X509* certificate, const X509* issuer) {
  return X509_verify(certificate, X509_get0_pubkey(issuer)) == 1;
}

Bytes DerOf(const X509* certificate);
// Returns the serial number as the certificate has it. It begins with a zero byte if its highest
// bit would otherwise be set.
Bytes SerialOf(const X509* certificate);
std::string_view TextOf(const ASN1_STRING* string);

}  // namespace ssl
