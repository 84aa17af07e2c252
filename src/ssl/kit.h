// The TLS kit of a context: OpenSSL with this system's settings. kit.cc sets the TLS versions and
// the cipher suites.
#pragma once

#include <cstdint>

#include "ssl/openssl_ptr.h"

namespace ssl {

class Kit {
 public:
  // Throws std::bad_alloc.
  Kit();
  ~Kit();
  Kit(const Kit&) = delete;
  Kit& operator=(const Kit&) = delete;

  // The number that kroSslGetTlsKitModuleId gives, or kNoFreeInstance. Its low 16 bits are a slot
  // that no other kit has now, bits 16 to 23 count how many times the slot was used before, and bit
  // 24 is set.
  int32_t id() const { return id_; }
  // OpenSSL's object, from which sessions are made.
  SSL_CTX* settings() const { return settings_.get(); }

 private:
  const Owned<SSL_CTX> settings_;
  const int32_t id_;
};

}  // namespace ssl
