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

  // Returns the number of this kit for kroSslGetTlsKitModuleId, or kNoFreeInstance. The low 16 bits
  // are the kit's slot. Bits 16 to 23 count the kits that had this slot before, and start again at
  // 0 after 255. Bit 24 is always set.
  int32_t id() const { return id_; }
  // Returns the OpenSSL context that sessions are created from.
  SSL_CTX* settings() const { return settings_.get(); }

 private:
  const Owned<SSL_CTX> settings_;
  const int32_t id_;
};

}  // namespace ssl
