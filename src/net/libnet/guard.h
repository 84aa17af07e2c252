// What the public calls of the socket layer share: the test that it is started, the library lock,
// and the way a failure is reported. For the files under src/net only.
#pragma once

#include <atomic>
#include <cstdint>
#include <new>

#include "base/mutex.h"
#include "net/libnet/net_error.h"

namespace net {

extern std::atomic<bool> g_libnet_is_ok;

// Guards resolvers, the DNS cache and servers, event callbacks and the table of pools. Sockets and
// epoll sets do without it. Whoever waits while holding it gives it back with base::Unlock.
extern base::RecursiveMutex library_lock;

// Notes a failure in the calling thread's cell, and returns `result`.
int32_t libnet_make_errno(int32_t result);

// A platform call's result as one of this layer. A driver's own code, or one of this layer, passes
// as it is.
int32_t FromPlatform(int32_t result);

// Makes a platform call and returns its result as one of this layer. If memory runs out during the
// call, that is the failure kNoMemory, and std::bad_alloc goes no further. Callers that are inside
// one of the frames below don't need this.
template <typename Call>
int32_t AskPlatform(Call call) try {
  return FromPlatform(call());
} catch (const std::bad_alloc&) {
  return kNoMemory;
}

// The frame of a public call: runs `work` if the layer is started, and notes its failure. That may
// be a result of this layer or of the platform.
template <typename Work>
int32_t Guarded(Work work) {
  const bool started = g_libnet_is_ok.load(std::memory_order_acquire);
  const int32_t result = started ? AskPlatform(work) : kNotStarted;
  return result >= 0 ? result : libnet_make_errno(result);
}

// The same under the library lock. Mark a lambda that needs it: [&]() REQUIRES(library_lock) {...}.
template <typename Work>
int32_t Locked(Work work) {
  return Guarded([&work] {
    base::Lock hold(library_lock);
    return work();
  });
}

}  // namespace net
