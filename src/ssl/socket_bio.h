// Lets OpenSSL read from and write to a socket of the socket layer. It never waits.
#pragma once

#include <cstdint>

#include "ssl/openssl_ptr.h"

namespace ssl {

// The socket, and what has happened on it.
struct SocketLink {
  const int32_t socket;
  bool muted = false;  // while this is set, reads don't touch the socket and find nothing
  bool ended = false;  // the peer has closed the connection
  int32_t error = 0;   // the socket layer's last failure
};

// Makes OpenSSL's side of the link. `link` must outlive it. Throws std::bad_alloc.
Owned<BIO> MakeSocketBio(SocketLink& link);

}  // namespace ssl
