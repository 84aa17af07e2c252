// Certificates and keys between their outer forms and OpenSSL's. What can't be read gives null;
// lack of memory may throw std::bad_alloc.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <vector>

#include "ssl/openssl_ptr.h"

namespace ssl {

using Bytes = std::vector<uint8_t>;

// The bytes between the first line that has a "-" and the next "-"; none if there are no such
// lines.
Bytes kroPemToDer(std::string_view pem);

Owned<X509> CertificateFromDer(std::span<const uint8_t> der);
inline Owned<X509> CertificateFromPem(std::string_view pem) {
  return CertificateFromDer(kroPemToDer(pem));
}
// An encrypted key can't be read: nobody is asked for a password.
Owned<EVP_PKEY> KeyFromPem(std::string_view pem);

inline bool HasSubject(const X509* certificate, const X509_NAME* name) {
  return X509_NAME_cmp(X509_get_subject_name(certificate), name) == 0;
}

// One that another has issued is none, even in a list of trusted certificates.
inline bool IsRootNamed(const X509* certificate, const X509_NAME* name) {
  return HasSubject(certificate, name) &&
         HasSubject(certificate, X509_get_issuer_name(certificate));
}

inline bool IsSignedBy(X509* certificate, const X509* issuer) {
  return X509_verify(certificate, X509_get0_pubkey(issuer)) == 1;
}

Bytes DerOf(const X509* certificate);
// As the certificate encodes it, with the zero byte that keeps it positive.
Bytes SerialOf(const X509* certificate);
std::string_view TextOf(const ASN1_STRING* string);

}  // namespace ssl
