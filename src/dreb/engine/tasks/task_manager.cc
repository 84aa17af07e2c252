#include "dreb/engine/tasks/task_manager.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <optional>
#include <string_view>

#include "base/number.h"
#include "common_lib/frame/no_memory.h"
#include "common_lib/qam/file/dir.h"
#include "dreb/base/clock.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/file/task_path.h"
#include "dreb/engine/act.h"
#include "dreb/task_types/keys.h"
#include "platform/log.h"

namespace oru {
namespace {

std::optional<KroDrebTaskId> IdOfFolder(std::string_view name) {
  if (name.size() != 8 || name.find_first_not_of("0123456789abcdef") != name.npos) return {};
  const auto id = static_cast<KroDrebTaskId>(*base::ParseNumber<uint32_t>(name, 16));
  if (id == 0 || id == KRO_DREB_INVALID_TASK_ID) return {};
  return id;
}

// Returns the path as an array, because it must be possible to delete a task while the transfer
// engine's heap is full.
std::array<char, 32> FolderOf(const char* parent, KroDrebTaskId id) {
  std::array<char, 32> path;
  snprintf(path.data(), path.size(), "%s/%08x", parent, id);
  return path;
}

// Deletes a task's folder. The folder is first moved to the trash in one step, so a power cut never
// leaves half a task.
int32_t Discard(KroDrebTaskId id) {
  const auto trash = FolderOf(kTrashFolder, id);
  OruTaskPath::unlink(trash.data());
  const int32_t result = OruFileUT::rename(FolderOf(kTaskFolder, id).data(), trash.data());
  if (result < 0) return result;
  OruFileUT::SyncDirectory(kTaskFolder);
  OruFileUT::removeDir(trash.data());
  return 0;
}

int32_t WriteTask(KroDrebTaskId id, KroDrebTaskType type,
                  const OruTaskManager::Describe& describe) {
  OruParamTransaction values(id);
  if (const int32_t error = values.open(); error < 0) return error;
  values.set(key::kType, type);
  values.set(key::kRunState, KroDrebTaskRunState{0});
  values.set(key::kState, KRO_DREB_TASK_STATE_WAITING);
  values.set(key::kError, int32_t{0});
  if (KroRtcTick now; OruRtc::getCurrentTick(&now) == 0) values.set(key::kCreationTick, now);
  const int32_t result = describe(id, values);
  return result < 0 ? result : values.commit();
}

}  // namespace

void OruTaskManager::RestoreTasks() {
  qam::Dir folder;
  if (folder.Open(kTaskFolder) < 0) return;
  for (qam::DirEnt entry; folder.Read(&entry) == 0;) {
    const std::optional<KroDrebTaskId> id = IdOfFolder(entry.name);
    if (!id || entry.type != qam::DirEnt::kDirectory) continue;
    const int32_t result = TakeUp(*id);
    if (result < 0) platform::Log("[DREB] Task %08x : not restored (error=0x%x)\n", *id, result);
  }
}

int32_t OruTaskManager::TakeUp(KroDrebTaskId id) {
  return frame::OrNoMemory(kNoMemory, [&] {
    std::shared_ptr<OruTask> task;
    if (const int32_t error = OruTask::Restore(id, &task); error < 0) return error;
    base::Lock hold(mutex_);
    tasks_.emplace(id, Entry{task});
    changed_.NotifyAll();
    return 0;
  });
}

int32_t OruTaskManager::AddTask(KroDrebTaskType type, const Describe& describe, KroDrebTaskId& id) {
  base::Lock folders(folders_mutex_);
  const KroDrebTaskId new_id = NewId();
  if (new_id == KRO_DREB_INVALID_TASK_ID) return kRefused;
  int32_t result = frame::OrNoMemory(kNoMemory, [&] { return WriteTask(new_id, type, describe); });
  if (result == 0) result = TakeUp(new_id);
  if (result < 0) {
    Discard(new_id);
    return result;
  }
  id = new_id;
  return 0;
}

// Returns an id that has no folder yet, so the files of a task that couldn't be restored stay
// untouched.
KroDrebTaskId OruTaskManager::NewId() const {
  KroDrebTaskId id = 0;
  if (base::Lock hold(mutex_); !tasks_.empty()) id = std::max(tasks_.rbegin()->first, 0);
  while (id < INT32_MAX) {
    if (!OruTaskPath::isExist(FolderOf(kTaskFolder, ++id).data())) return id;
  }
  return KRO_DREB_INVALID_TASK_ID;
}

void OruTaskManager::DeleteIfDone(OruTask& task) {
  if (!task.IsAutoDelete()) return;
  bool is_done = task.getState() == KRO_DREB_TASK_STATE_FINISHED;
  // A play-while-installing task never finishes: it is stopped, and marked if its game is gone. The
  // game may have been installed again since.
  if (task.getType() == KRO_DREB_TASK_TYPE_FENNOX) {
    bool gone = false;
    OruAppUT::IsApplicationGone(static_cast<OruTaskFennox&>(task).title_id(), gone);
    is_done = gone && task.Retire();
  }
  if (is_done) Delete(task);
}

void OruTaskManager::Delete(const OruTask& task) {
  base::Lock folders(folders_mutex_);
  if (Find(task.id()).get() != &task || Discard(task.id()) < 0) return;
  base::Lock hold(mutex_);
  tasks_.erase(task.id());
}

std::shared_ptr<OruTask> OruTaskManager::Find(KroDrebTaskId id) const {
  base::Lock hold(mutex_);
  const auto found = tasks_.find(id);
  return found != tasks_.end() ? found->second.task : nullptr;
}

std::shared_ptr<OruTaskFennox> OruTaskManager::FindFennox(std::string_view title_id) const {
  base::Lock hold(mutex_);
  for (const auto& [id, entry] : tasks_) {
    if (entry.task->getType() != KRO_DREB_TASK_TYPE_FENNOX) continue;
    auto task = std::static_pointer_cast<OruTaskFennox>(entry.task);
    if (task->title_id() == title_id) return task;
  }
  return nullptr;
}

int32_t OruTaskManager::findFennoxTaskId(std::string_view title_id, KroDrebTaskId& id) const {
  const auto task = FindFennox(title_id);
  if (task == nullptr) return kTaskNotFound;
  id = task->id();
  return 0;
}

int32_t OruTaskManager::snapshot(std::string_view title_id, const char* path) const {
  const auto task = FindFennox(title_id);
  return task != nullptr ? task->SnapshotStored(path) : kTaskNotFound;
}

OruTaskManager::Tasks OruTaskManager::Queue(KroDrebTaskType type) const {
  base::Lock hold(mutex_);
  Tasks queue;
  for (const auto& [id, entry] : tasks_) {
    if (entry.task->getType() == type) queue.push_back(entry.task);
  }
  return queue;
}

// Calls `work` for each task, without holding the lock. It doesn't copy the list, because the
// transfer engine must be able to end while its heap is full.
void OruTaskManager::ForEach(const std::function<void(OruTask&)>& work) const {
  base::Lock hold(mutex_);
  for (auto next = tasks_.begin(); next != tasks_.end();) {
    const std::shared_ptr<OruTask> task = next->second.task;
    {
      base::Unlock meanwhile(mutex_);
      work(*task);
    }
    next = tasks_.upper_bound(task->id());
  }
}

}  // namespace oru
