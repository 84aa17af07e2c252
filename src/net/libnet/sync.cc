#include "net/libnet/sync.h"

#include <chrono>
#include <utility>

#include "base/no_destructor.h"
#include "net/libnet/guard.h"

void KroNetSync::Signal(int32_t bits) {
  base::Lock hold(mutex_);
  bits_ |= bits;
  if (bits_ != 0) changed_.NotifyOne();
}

int32_t KroNetSync::Wait(int32_t* timeout) {
  base::Lock hold(mutex_);
  const auto has_bits = [this]() REQUIRES(mutex_) { return bits_ != 0; };
  if (timeout == nullptr) {
    changed_.Wait(mutex_, has_bits);
  } else if (!changed_.WaitUntil(mutex_, platform::After(std::chrono::microseconds(*timeout)),
                                 has_bits)) {
    *timeout = -1;
  }
  return std::exchange(bits_, 0);
}

void KroNetSync::Reset(int32_t bits) {
  base::Lock hold(mutex_);
  bits_ = bits;
}

int32_t kroNetSyncCreate(KroNetSync* sync, int32_t bits, const char*) {
  return net::Guarded([=] {
    if (sync == nullptr) return net::kInvalid;
    sync->Reset(bits);
    return 0;
  });
}

int32_t kroNetSyncDestroy(KroNetSync* sync) { return kroNetSyncCreate(sync, 0, nullptr); }

int32_t kroNetSyncWait(KroNetSync* sync, int32_t* timeout) {
  return sync == nullptr ? 0 : sync->Wait(timeout);
}

int32_t kroNetSyncSignal(KroNetSync* sync, int32_t bits) {
  return net::Guarded([=] {
    if (sync == nullptr) return net::kInvalid;
    sync->Signal(bits);
    return 0;
  });
}

KroNetSync* kroNetSyncGet(int32_t which) {
  static base::NoDestructor<KroNetSync> client(1);
  static base::NoDestructor<KroNetSync> server(1);
  return which == 0 ? &*client : which == 1 ? &*server : nullptr;
}
