// What the public calls of the socket layer share: the check that the layer is started, the library
// lock, and the way a failure is reported. Only files under src/net use it.
#pragma once

#include <atomic>
#include <cstdint>
#include <new>

#include "base/mutex.h"
#include "net/libnet/net_error.h"

namespace net {

// True once kroNetInit has succeeded.
extern std::atomic<bool> g_libnet_is_ok;

// Guards resolvers, the DNS cache, the DNS servers, event callbacks, random numbers and the table
// of pools. Sockets don't need it. A wait in an epoll set takes it only for a moment, when a
// resolver in the set has an event. A thread that has to wait releases it for that time
// (base::Unlock).
extern base::RecursiveMutex library_lock;

// Stores the error number of a failed `result` for the calling thread (kroNetErrnoLoc), and returns
// `result`.
int32_t libnet_make_errno(int32_t result);

// Translates the result of a platform call, which is a negative error number, into a code of
// net_error.h. A result that is already the code of a driver or of this layer is returned
// unchanged.
int32_t FromPlatform(int32_t result);

// Makes a platform call and returns its result as one of this layer. If memory runs out during the
// call, it returns kNoMemory and doesn't pass on std::bad_alloc. Code inside Guarded or Locked
// doesn't need this.
template <typename Call>
int32_t AskPlatform(Call call) try {
  return FromPlatform(call());
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

// The frame of a public call. Runs `work` if the layer is started, and returns its result, or
// kNotStarted. `work` may return a result of the platform or of this layer. A failure is also
// stored for kroNetErrnoLoc.
template <typename Work>
int32_t Guarded(Work work) {
  const bool started = g_libnet_is_ok.load(std::memory_order_acquire);
  const int32_t result = started ? AskPlatform(work) : kNotStarted;
  return result >= 0 ? result : libnet_make_errno(result);
}

// The frame of a public call that needs the library lock: like Guarded, but `work` runs with the
// lock held. For the compiler's lock analysis, mark the lambda: [&]() REQUIRES(library_lock) {...}.
template <typename Work>
int32_t Locked(Work work) {
  return Guarded([&work] {
    base::Lock hold(library_lock);
    return work();
  });
}

}  // namespace net
