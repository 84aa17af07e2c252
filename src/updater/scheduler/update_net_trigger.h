// Makes a round of checks when it is asked to, on a thread of its own. In this process nobody asks:
// no check comes at the start, or when the network comes up.
#pragma once

#include <cstdint>
#include <optional>

#include "base/mutex.h"
#include "platform/named_thread.h"
#include "platform/wait.h"
#include "updater/scheduler/update_trigger.h"

namespace kro::Updater::Scheduler {

class UpdateNetTrigger {
 public:
  explicit UpdateNetTrigger(CheckCalls calls) : trigger_(std::move(calls)) {}
  ~UpdateNetTrigger() { Finalize(); }

  // Starts the thread; ends it, and its round.
  int32_t Initialize();
  void Finalize();

  // From any thread. Dropped while a round waits or runs. The first round is of the type kFirst,
  // whatever was asked.
  void RequestCheck(UpdateCheckTriggerType type);
  // A callback for network control, with the trigger as its argument: asks when an address is
  // there.
  static void NetctlCallback(int32_t, int32_t new_state, int32_t, int32_t, int32_t, void* trigger);

 private:
  void Watch();

  UpdateTrigger trigger_;
  base::Mutex lock_;
  platform::Condition changed_;
  std::optional<UpdateCheckTriggerType> request_ GUARDED_BY(lock_);
  bool stopping_ GUARDED_BY(lock_) = false;
  platform::Thread thread_;
};

}  // namespace kro::Updater::Scheduler
