#include "dreb/engine/task_manager.h"

#include <cstdio>
#include <optional>
#include <string_view>

#include "base/number.h"
#include "common_lib/frame/no_memory.h"
#include "common_lib/qam/file/dir.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/file/task_path.h"

namespace oru {
namespace {

std::optional<KroDrebTaskId> IdOfFolder(std::string_view name) {
  if (name.size() != 8 || name.find_first_not_of("0123456789abcdef") != name.npos) return {};
  const auto id = static_cast<KroDrebTaskId>(*base::ParseNumber<uint32_t>(name, 16));
  if (id == 0 || id == KRO_DREB_INVALID_TASK_ID) return {};
  return id;
}

}  // namespace

void OruTaskManager::RestoreTasks() {
  qam::Dir folder;
  if (folder.Open(kTaskFolder) < 0) return;
  for (qam::DirEnt entry; folder.Read(&entry) == 0;) {
    const std::optional<KroDrebTaskId> id = IdOfFolder(entry.name);
    if (!id || entry.type != qam::DirEnt::kDirectory) continue;
    const int32_t result = frame::OrNoMemory(kNoMemory, [&] {
      std::shared_ptr<OruTask> task;
      if (const int32_t error = OruTask::Restore(*id, &task); error < 0) return error;
      base::Lock hold(mutex_);
      tasks_.emplace(*id, task);
      return 0;
    });
    if (result < 0) printf("[DREB] Task %08x : not restored (error=0x%x)\n", *id, result);
  }
}

std::shared_ptr<OruTask> OruTaskManager::Find(KroDrebTaskId id) const {
  base::Lock hold(mutex_);
  const auto found = tasks_.find(id);
  return found != tasks_.end() ? found->second : nullptr;
}

OruTaskManager::Tasks OruTaskManager::Queue(KroDrebTaskType type) const {
  base::Lock hold(mutex_);
  Tasks queue;
  for (const auto& [id, task] : tasks_) {
    if (task->getType() == type) queue.push_back(task);
  }
  return queue;
}

}  // namespace oru
