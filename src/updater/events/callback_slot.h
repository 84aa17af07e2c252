// Holds the one callback that receives the updater's events. Any thread may use it.
#pragma once

#include <cstdint>

#include "base/mutex.h"
#include "updater/events/records.h"

namespace kro::Updater {

class CallbackSlot {
 public:
  // Stores the callback. Returns kRefused if there is one already.
  int32_t Register(KroUpsrvUpdateCheckCallback callback, void* argument, int32_t* handle);
  // Removes the callback. If the callback is running, it continues, and this function doesn't wait
  // until it has returned. Returns kBadArgument for an unknown handle.
  int32_t Unregister(int32_t handle);

  // Calls the callback on the caller's thread. Without a callback the event is lost.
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
