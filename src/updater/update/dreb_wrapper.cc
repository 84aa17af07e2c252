#include "updater/update/dreb_wrapper.h"

#include "base/text.h"
#include "dreb/engine/dreb.h"
#include "system/kernel/shutdown.h"
#include "system/power_control/disk_hold.h"
#include "updater/events/updater_error.h"
#include "updater/update/console.h"

namespace kro::Updater::Update::DrebWrapper {
namespace {

// Reads the values of one of the engine's tasks. After the first failure it reads no more.
class ValueReader {
 public:
  explicit ValueReader(KroDrebTaskId task) : task_(task) {}

  template <typename T>
  T Number(KroDrebTaskInfoValueId id, uint32_t index = 0) {
    int64_t value = 0;
    if (result_ == 0) result_ = kroDrebGetTaskInfoValueIntIndex(task_, index, id, &value);
    return static_cast<T>(value);
  }

  std::string Text(KroDrebTaskInfoValueId id, uint32_t index = 0) {
    char text[1023];
    uint32_t length = 0;
    if (result_ == 0) {
      result_ = kroDrebGetTaskInfoValueStringIndex(task_, index, id, text, sizeof text, &length);
    }
    return std::string(base::FieldText({text, length}));
  }

  // Returns the first failure, or 0.
  int32_t result() const { return result_; }

 private:
  const KroDrebTaskId task_;
  int32_t result_ = 0;
};

// Registers a download of system software, unless the transfer engine already has one that is at
// least as new. Downloads whose version can't be read are ignored.
int32_t RegisterVog(const DownloadTask& task, KroDrebTaskId* held) {
  std::vector<KroDrebQueryTaskResult> tasks;
  if (const int32_t result = ListSystemUpdates(&tasks)) return result;
  if (tasks.empty()) return RegisterTask();
  *held = tasks.front().task_id;
  const DiskHold disk(kModuleName);
  for (const KroDrebQueryTaskResult& each : tasks) {
    uint32_t version;
    if (GetSdkVersion(each.task_id, &version) == 0 && version >= task.GetSdkVersion()) {
      *held = each.task_id;
      return 0;
    }
  }
  return RegisterTask();
}

// Returns whether the patch is newer than one that the transfer engine already has, or false if the
// version of that one can't be read.
bool IsNewerPatch(const DownloadTask& task, KroDrebTaskId held) {
  const DiskHold disk(kModuleName);
  ValueReader read(held);
  const auto version = PatchVersionNumber(read.Text(KRO_DREB_VALUE_PATCH_VERSION));
  return read.result() == 0 && version && PatchVersionNumber(task.download_patch_version) > version;
}

// Registers a download of a patch if it is newer than every patch that the transfer engine already
// has for the same content.
int32_t RegisterPatch(const DownloadTask& task) {
  if (task.total_size() == 0) return kBadArgument;
  KroDrebTaskId held = KRO_DREB_INVALID_TASK_ID;
  int32_t result = 0;
  while (result == 0) {
    result =
        kroDrebDownloadFindTaskByContentId(task.content_id.c_str(), task.sub_type, &held, held);
    if (result == 0 && !IsNewerPatch(task, held)) return 0;
  }
  return result == oru::kTaskNotFound ? RegisterTask() : result;
}

}  // namespace

int32_t RegisterTask() {
  return kroKernelShutdown(KRO_KERNEL_SHUTDOWN_BOOT_MAIN, KRO_KERNEL_WAKEUP_UPDATE);
}

int32_t RegisterIfNewer(const DownloadTask& task, KroDrebTaskId* held) {
  *held = KRO_DREB_INVALID_TASK_ID;
  if (task.items().empty()) return kBadArgument;
  if (task.sub_type == KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE) return RegisterVog(task, held);
  if (task.sub_type == KRO_DREB_TASK_SUB_TYPE_PATCH) return RegisterPatch(task);
  return kBadArgument;
}

int32_t ListSystemUpdates(std::vector<KroDrebQueryTaskResult>* tasks) {
  constexpr uint32_t kMost = 8;
  tasks->resize(kMost);
  uint32_t listed = 0;
  const int32_t result = kroDrebDownloadQueryTask(
      0, kMost, KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE, KRO_DREB_TASK_SORT_ASCENDING,
      KRO_DREB_TASK_FILTER_NONE, &listed, tasks->data());
  tasks->resize(listed);
  return result;
}

int32_t GetSdkVersion(KroDrebTaskId id, uint32_t* version) {
  ValueReader read(id);
  *version = read.Number<uint32_t>(KRO_DREB_VALUE_ITEM_SDK_VERSION);
  return read.result();
}

int32_t GetDownloadTask(KroDrebTaskId id, DownloadTask* task) {
  KroDrebDownloadTaskInfo info;
  if (const int32_t result = kroDrebDownloadGetTaskInfo(id, &info)) return result;
  task->dreb_task_id = id;
  task->title = info.title;
  task->icon = info.icon_path;

  ValueReader read(id);
  task->forced = read.Number<int64_t>(KRO_DREB_VALUE_FORCED) > 0;
  task->source_type = read.Number<KroDrebDownloadSourceType>(KRO_DREB_VALUE_SOURCE_TYPE);
  const auto count = read.Number<int64_t>(KRO_DREB_VALUE_ITEM_COUNT);
  for (uint32_t i = 0; i < count; ++i) {
    const DownloadItem item = {read.Text(KRO_DREB_VALUE_ITEM_URL, i),
                               read.Text(KRO_DREB_VALUE_ITEM_SAVE_PATH, i),
                               read.Number<uint64_t>(KRO_DREB_VALUE_ITEM_SIZE, i),
                               read.Number<uint32_t>(KRO_DREB_VALUE_ITEM_SDK_VERSION, i),
                               read.Number<uint32_t>(KRO_DREB_VALUE_ITEM_VERSION, i)};
    if (read.result() != 0) break;
    if (const int32_t result = task->AddItem(item)) return result;
  }
  return read.result();
}

}  // namespace kro::Updater::Update::DrebWrapper
