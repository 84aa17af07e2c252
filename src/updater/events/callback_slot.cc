#include "updater/events/callback_slot.h"

#include "updater/events/updater_error.h"

namespace kro::Updater {

constexpr int32_t kOnlyHandle = 1;

int32_t CallbackSlot::Register(KroUpsrvUpdateCheckCallback callback, void* argument,
                               int32_t* handle) {
  base::Lock hold(lock_);
  if (listener_.callback != nullptr) return kRefused;
  listener_ = {callback, argument};
  *handle = kOnlyHandle;
  return 0;
}

int32_t CallbackSlot::Unregister(int32_t handle) {
  base::Lock hold(lock_);
  if (handle != kOnlyHandle || listener_.callback == nullptr) return kBadArgument;
  listener_ = {};
  return 0;
}

void CallbackSlot::Deliver(const KroUpsrvUpdateCheckCallbackEvent& event) {
  Listener listener;
  {
    base::Lock hold(lock_);
    listener = listener_;
  }
  if (listener.callback != nullptr) listener.callback(&event, listener.argument);
}

}  // namespace kro::Updater
