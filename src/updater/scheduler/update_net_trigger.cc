#include "updater/scheduler/update_net_trigger.h"

#include "net/netctl/netctl.h"
#include "system/kernel/error.h"

namespace kro::Updater::Scheduler {

int32_t UpdateNetTrigger::Initialize() {
  return kroKernelError(thread_.Start("Kro::Update::NetTrigger", [this] { Watch(); },
                                      {.stack_size = 0x8000, .priority = 767}));
}

void UpdateNetTrigger::Finalize() {
  trigger_.CancelCheck();
  {
    base::Lock hold(lock_);
    stopping_ = true;
    changed_.NotifyAll();
  }
  thread_.Join();
}

void UpdateNetTrigger::RequestCheck(UpdateCheckTriggerType type) {
  base::Lock hold(lock_);
  if (!request_) request_ = type;
  changed_.NotifyAll();
}

void UpdateNetTrigger::NetctlCallback(int32_t, int32_t new_state, int32_t, int32_t, int32_t,
                                      void* trigger) {
  if (new_state != KRO_NET_CTL_STATE_IPOBTAINED || trigger == nullptr) return;
  static_cast<UpdateNetTrigger*>(trigger)->RequestCheck(UpdateCheckTriggerType::kNetwork);
}

void UpdateNetTrigger::Watch() {
  base::Lock hold(lock_);
  for (bool first = true;; first = false) {
    while (!request_ && !stopping_) changed_.Wait(lock_);
    if (stopping_) return;
    const UpdateCheckTriggerType type = first ? UpdateCheckTriggerType::kFirst : *request_;
    {
      base::Unlock meanwhile(lock_);
      trigger_.CheckUpdate(type);
    }
    request_.reset();
  }
}

}  // namespace kro::Updater::Scheduler
