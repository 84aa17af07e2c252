// The frame of a call that changes something. Only the files of this folder use it.
#pragma once

#include <cstdint>

#include "net/config/config_error.h"
#include "net/libnet/guard.h"

namespace net::config {

// Runs `request`, which gives a platform result, if the socket layer is started. Whatever the
// platform refuses becomes `failure`.
template <typename Request>
int32_t Change(int32_t failure, Request request) {
  if (!g_libnet_is_ok) return kNoSocket;
  return AskPlatform(request) < 0 ? failure : 0;
}

}  // namespace net::config
