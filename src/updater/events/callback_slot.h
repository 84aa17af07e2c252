// The place of the one callback that hears of the updater's events. Safe from any thread.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "updater/events/records.h"

namespace kro::Updater {

class CallbackSlot {
 public:
  // kRefused while the slot is taken.
  int32_t Register(KroUpsrvUpdateCheckCallback callback, void* argument, int32_t* handle);
  // kBadArgument for an unknown handle. Does not wait for a delivery that has begun.
  int32_t Unregister(int32_t handle);

  // On the caller's thread. Without a callback the event is dropped.
  void Deliver(const KroUpsrvUpdateCheckCallbackEvent& event);

 private:
  struct Listener {
    KroUpsrvUpdateCheckCallback callback = nullptr;
    void* argument = nullptr;
  };

  base::Mutex lock_;
  Listener listener_ GUARDED_BY(lock_);
};

}  // namespace kro::Updater
