// Pointers that own objects of OpenSSL.
#pragma once

#include <openssl/bio.h>
#include <openssl/evp.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

#include <memory>
#include <new>

namespace ssl {

struct OpensslFree {
  void operator()(BIGNUM* number) const { BN_free(number); }
  void operator()(BIO* bio) const { BIO_free(bio); }
  void operator()(EVP_PKEY* key) const { EVP_PKEY_free(key); }
  void operator()(GENERAL_NAMES* names) const { GENERAL_NAMES_free(names); }
  void operator()(SSL* session) const { SSL_free(session); }
  void operator()(SSL_CTX* context) const { SSL_CTX_free(context); }
  void operator()(X509* certificate) const { X509_free(certificate); }
  void operator()(X509_EXTENSION* extension) const { X509_EXTENSION_free(extension); }
};

template <typename T>
using Owned = std::unique_ptr<T, OpensslFree>;

// Owns what a function of OpenSSL has just made. The function must be one that only fails for lack
// of memory: a null pointer throws std::bad_alloc.
template <typename T>
Owned<T> OwnNew(T* object) {
  if (object == nullptr) throw std::bad_alloc();
  return Owned<T>(object);
}

// Returns one more owner of a certificate, or null for null.
inline Owned<X509> Share(X509* certificate) {
  if (certificate != nullptr) X509_up_ref(certificate);
  return Owned<X509>(certificate);
}

// Returns one more owner of a key, or null for null.
inline Owned<EVP_PKEY> Share(EVP_PKEY* key) {
  if (key != nullptr) EVP_PKEY_up_ref(key);
  return Owned<EVP_PKEY>(key);
}

}  // namespace ssl
