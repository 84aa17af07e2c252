// A context's instance of the TLS kit: OpenSSL, set up to speak as this system does.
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

  // Bit 24, how often its slot has been used before in bits 16 to 23, and the slot; or
  // kNoFreeInstance.
  int32_t id() const { return id_; }
  SSL_CTX* settings() const { return settings_.get(); }

 private:
  const Owned<SSL_CTX> settings_;
  const int32_t id_;
};

}  // namespace ssl
