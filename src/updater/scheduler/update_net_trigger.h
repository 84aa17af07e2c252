// Runs a round of checks on a thread of its own when somebody asks for it. Nothing in this process
// asks, so its thread only waits: no check runs at the start or when the network comes up.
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

  // Starts the thread.
  int32_t Initialize();
  // Cancels a round that is running, and ends the thread.
  void Finalize();

  // Asks for a round. Does nothing if a round has already been asked for and has not ended. The
  // first round always has the type kFirst, whatever `type` is. Any thread may call it.
  void RequestCheck(UpdateCheckTriggerType type);
  // A callback for network control, registered with the trigger as its argument. Asks for a round
  // when the console has got an address.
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
