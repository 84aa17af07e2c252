// OpenSSL's way to a socket of the socket layer. It never waits.
#pragma once

#include <cstdint>

#include "ssl/openssl_ptr.h"

namespace ssl {

struct SocketLink {
  const int32_t socket;
  bool muted = false;  // a read finds nothing, and leaves the socket alone
  bool ended = false;  // the peer has closed the connection
  int32_t error = 0;   // the socket layer's last failure
};

// `link` outlives it. Throws std::bad_alloc.
Owned<BIO> MakeSocketBio(SocketLink& link);

}  // namespace ssl
