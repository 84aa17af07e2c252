// The judgement of a server's certificates, which OpenSSL asks for in the middle of a handshake.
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

// What a connection asks of its server, and what came of it. The application data of its SSL.
struct Verification {
  const int32_t context;
  const CertificateStore& store;
  const std::pmr::string server_name;
  uint32_t options = KRO_SSL_OPTIONS_DEFAULT;
  KroSslVerifyCallback callback = nullptr;
  void* callback_argument = nullptr;

  uint32_t faults = 0;
  int32_t last_error = 0;
  int32_t verdict = 0;  // a negative one is the handshake's result

  // Notes what has been found in `chain`, and returns the verdict: the callback's if there is one.
  int32_t Conclude(uint32_t found, std::span<X509* const> chain);
};

// The chain hook and the lookup hook of every context.
int externalCertChainVerify(X509_STORE_CTX* validation, void*);
int findCertificateInStore(X509** issuer, X509_STORE_CTX* validation, X509* certificate);

// "example.org." names the same host as "example.org".
constexpr std::string_view WithoutTrailingDot(std::string_view name) {
  return name.substr(0, name.size() - name.ends_with('.'));
}

// In any of the forms that are connected to without a look-up.
bool IsAddress(std::string_view name);

bool HasWeakSignature(const X509* certificate);
// By the device's clock.
uint32_t FaultsOfTimes(const X509* certificate);

}  // namespace ssl
