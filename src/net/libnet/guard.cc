#include "net/libnet/guard.h"

#include "net/libnet/library.h"

namespace net {
namespace {

constexpr int32_t kForeignError = 205;

thread_local int32_t last_error = 0;

}  // namespace

constinit std::atomic<bool> g_libnet_is_ok = false;
constinit base::RecursiveMutex library_lock;

int32_t libnet_make_errno(int32_t result) {
  if (result < 0) last_error = (result & 0xff00) == 0x0100 ? result & 0xff : kForeignError;
  return result;
}

int32_t FromPlatform(int32_t result) {
  if (result >= 0 || result < -0xffff) return result;
  switch (-result) {
    case platform::kNotSocket:
      return kBadId;
    case platform::kAborted:
      return kAborted;
    default:
      return ResultOfError(-result);
  }
}

}  // namespace net

int32_t* kroNetErrnoLoc() { return &net::last_error; }
