// Owns the queue of update tasks, and asks for downloads. If Initialize has failed, all other
// functions return kNotInitialized, and no download is asked for. After Initialize any thread may
// call it.
#pragma once

#include <cstdint>

#include "updater/events/updater_error.h"
#include "updater/update/download_task.h"
#include "updater/update/task_queue.h"

namespace kro::Updater::Update {

class TaskManager {
 public:
  // Would be 1 if the console had just rebooted into an update. Nothing in this process sets it.
  static constexpr int32_t kRebootFlag = 0;
  // Would be true on a demonstration unit in a shop. In this process it is always false, even if
  // the setting IduMode is 1.
  static constexpr bool IsIduMode() { return false; }

  // Creates an update task for each system update in the transfer engine that comes from the
  // network and still has something to do, and starts the worker. Skips tasks that can't be read.
  int32_t Initialize();
  void Finalize() { queue_.Shutdown(); }

  // Boots the main processor, so that the main system makes a task for the download. Doesn't do
  // that if the transfer engine already holds one that is as new (DrebWrapper::RegisterIfNewer).
  int32_t RequestDownload(const DownloadTask& download, KroDrebTaskId* held);

  // Calls `work(TaskQueue&)` and returns its result.
  int32_t WithQueue(auto work) { return initialized_ ? work(queue_) : kNotInitialized; }

 private:
  TaskQueue queue_;
  bool initialized_ = false;
};

}  // namespace kro::Updater::Update
