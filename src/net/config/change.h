// The common part of the calls that change interfaces, routes and neighbours. Only the files of
// this folder use it.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"
#include "net/libnet/guard.h"

namespace net::config {

// Runs `request`, which returns a result of the platform. Returns 0, `failure` if the platform
// refuses the request, or kNoSocket if the socket layer isn't started.
template <typename Request>
int32_t Change(int32_t failure, Request request) {
  if (!g_libnet_is_ok) return kNoSocket;
  return AskPlatform(request) < 0 ? failure : 0;
}

}  // namespace net::config
