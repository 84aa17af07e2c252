// The entry to all work on update tasks. It works only if its start has succeeded; else everything
// gives kNotInitialized, and no download is ever asked for. Safe from any thread once started.
#pragma once

#include <cstdint>

#include "updater/events/updater_error.h"
#include "updater/update/download_task.h"
#include "updater/update/task_queue.h"

namespace kro::Updater::Update {

class TaskManager {
 public:
  // Whether the console has just rebooted into an update, and whether it runs a shop's
  // demonstration. Nothing in this process says so; the setting IduMode is another thing.
  static constexpr int32_t kRebootFlag = 0;
  static constexpr bool IsIduMode() { return false; }

  // Makes tasks of the system updates that the transfer engine holds. One that can't be restored is
  // left out.
  int32_t Initialize();
  void Finalize() { queue_.Shutdown(); }

  // Despite the name no task comes of it: see DrebWrapper::RegisterIfNewer.
  int32_t CreateAndStartTask(const DownloadTask& download, KroDrebTaskId* held);

  // The result of `work(TaskQueue&)`.
  int32_t WithQueue(auto work) { return initialized_ ? work(queue_) : kNotInitialized; }

 private:
  TaskQueue queue_;
  bool initialized_ = false;
};

}  // namespace kro::Updater::Update
