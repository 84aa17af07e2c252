// The judgement of a server's certificates. OpenSSL asks for it in the middle of a handshake.
#pragma once

#include <cstdint>
#include <memory_resource>
#include <span>
#include <string>
#include <string_view>

#include "ssl/certificate_store.h"
#include "ssl/openssl_ptr.h"
#include "ssl/ssl.h"

namespace ssl {

// What a connection checks about its server, and what the last check has found. OpenSSL's session
// carries a pointer to it.
struct Verification {
  const int32_t context;
  const CertificateStore& store;
  const std::pmr::string server_name;
  uint32_t options = KRO_SSL_OPTIONS_DEFAULT;
  KroSslVerifyCallback callback = nullptr;
  void* callback_argument = nullptr;

  uint32_t faults = 0;     // what the last check has found, bits of KroSslFault
  int32_t last_error = 0;  // kBadCertificate once any check has found something
  int32_t verdict = 0;     // a negative one is the result of the handshake

  // Stores the faults that were found in `chain`, and returns the verdict. If the connection has a
  // callback, that decides; otherwise the server is refused if there is any fault.
  int32_t Conclude(uint32_t found, std::span<X509* const> chain);
};

// Judges a server. OpenSSL calls it with the certificates that the server has sent; it returns 1 if
// the server is accepted, and 0 if not.
int externalCertChainVerify(X509_STORE_CTX* validation, void*);

// Finds the trusted root that has issued `certificate`. OpenSSL calls it while it builds the chain
// of a server's certificates; it returns 1 if there is such a root, and 0 if not.
int findCertificateInStore(X509** issuer, X509_STORE_CTX* validation, X509* certificate);

// Returns whether the text is an IP address rather than a host name, in any of the forms that the
// socket layer connects to without a lookup.
bool IsAddress(std::string_view name);

// Returns whether the certificate is signed with MD2, MD4 or MD5, which can be forged, or in a way
// that OpenSSL doesn't know.
bool HasWeakSignature(const X509* certificate);

// Returns KRO_SSL_FAULT_EXPIRED, KRO_SSL_FAULT_NOT_YET_VALID or 0, by the device's clock.
uint32_t FaultsOfTimes(const X509* certificate);

}  // namespace ssl
