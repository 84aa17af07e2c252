#include <algorithm>

#include "base/text.h"
#include "dreb/engine/dreb.h"
#include "dreb/engine/engine.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"

namespace oru {
namespace {

template <typename T>
int64_t Required(StoredValues& values, OruParamKey key) {
  return values.Get<T>(key);
}

// Returns 0 for a missing value. The updater stops restoring a task at the first error, so a value
// with an obvious default must not cause one.
template <typename T>
int64_t OrZero(StoredValues& values, OruParamKey key) {
  return values.Get<T>(key, 0);
}

struct InfoValue {
  KroDrebTaskInfoValueId id;
  OruParamKey key;
  int64_t (*read_number)(StoredValues&, OruParamKey);  // null for a text
};

constexpr InfoValue kInfoValues[] = {
    {KRO_DREB_VALUE_ITEM_COUNT, key::kItemCount, Required<uint32_t>},
    {KRO_DREB_VALUE_FORCED, key::kForced, OrZero<bool>},
    {KRO_DREB_VALUE_PATCH_VERSION, key::kPatchVersion, nullptr},
    {KRO_DREB_VALUE_SOURCE_TYPE, key::kSourceType, OrZero<int32_t>},
    {KRO_DREB_VALUE_ITEM_URL, key::kItemSource, nullptr},
    {KRO_DREB_VALUE_ITEM_SAVE_PATH, key::kItemDestination, nullptr},
    {KRO_DREB_VALUE_ITEM_SIZE, key::kItemLength, Required<int64_t>},
    {KRO_DREB_VALUE_ITEM_VERSION, key::kItemVersion, Required<uint32_t>},
    {KRO_DREB_VALUE_ITEM_SDK_VERSION, key::kItemSdkVersion, Required<uint32_t>},
};

// Returns null if there is no such value, or if it can't have that index.
const InfoValue* FindInfoValue(KroDrebTaskInfoValueId id, uint32_t index) {
  const InfoValue* value = std::ranges::find(kInfoValues, id, &InfoValue::id);
  if (value == std::end(kInfoValues)) return nullptr;
  return index < (value->key >= key::kItemSource ? KRO_DREB_MAX_ITEMS : 1) ? value : nullptr;
}

int32_t WithDownloads(auto work) {
  return TheEngine::With({}, [&](Engine& engine) {
    OruTaskManager::Tasks tasks = engine.tasks.Queue(KRO_DREB_TASK_TYPE_DOWNLOAD);
    return work(tasks);
  });
}

int32_t WithTask(KroDrebTaskId id, auto work) {
  return TheEngine::With({}, [&](Engine& engine) {
    const std::shared_ptr<OruTask> task = engine.tasks.Find(id);
    return task != nullptr ? work(*task) : kTaskNotFound;
  });
}

// Calls `read` with the task's stored values, and then `deliver` with the result of `read`. If a
// value couldn't be read, `deliver` isn't called.
int32_t WithValues(KroDrebTaskId id, auto read, auto deliver) {
  return WithTask(id, [&](OruTask&) {
    StoredValues values(id);
    const auto answer = read(values);
    if (values.result() == 0) deliver(answer);
    return values.result();
  });
}

KroDrebDownloadTaskInfo ReadTaskInfo(StoredValues& values) {
  KroDrebDownloadTaskInfo info;
  base::CopyTerminated(info.title, values.Get<orustring>(key::kTitle, ""));
  base::CopyTerminated(info.icon_path, values.Get<orustring>(key::kIconPath, ""));
  info.notification_tick = values.Get<uint64_t>(key::kNotificationTick, 0);
  return info;
}

}  // namespace
}  // namespace oru

int32_t kroDrebDownloadQueryTask(uint32_t offset, uint32_t count, KroDrebTaskSubType sub_type,
                                 KroDrebTaskSortOrder order, KroDrebTaskFilter, uint32_t* listed,
                                 KroDrebQueryTaskResult* results) {
  if (listed == nullptr || results == nullptr || count > KRO_DREB_MAX_QUERY_RESULTS ||
      sub_type < 0 || sub_type >= KRO_DREB_TASK_SUB_TYPE_COUNT) {
    return oru::kBadArgument;
  }
  return oru::WithDownloads([&](oru::OruTaskManager::Tasks& tasks) {
    if (order == KRO_DREB_TASK_SORT_DESCENDING) std::ranges::reverse(tasks);
    *listed = 0;
    uint32_t matches = 0;
    for (const auto& task : tasks) {
      const KroDrebTaskParam word = task->getParam();
      if (sub_type != KRO_DREB_TASK_SUB_TYPE_NONE && sub_type != oru::TaskWord::SubType::Of(word)) {
        continue;
      }
      if (matches++ >= offset && *listed < count) results[(*listed)++] = {task->id(), word};
    }
    return 0;
  });
}

int32_t kroDrebDownloadFindTaskByContentId(const char* content_id, KroDrebTaskSubType sub_type,
                                           KroDrebTaskId* task_id, KroDrebTaskId after) {
  if (content_id == nullptr || task_id == nullptr) return oru::kBadArgument;
  if (sub_type != KRO_DREB_TASK_SUB_TYPE_PATCH) return oru::kNotSupported;
  oru::OruTaskContentId wanted;
  if (const int32_t error = wanted.Assign(content_id); error < 0) return error;
  return oru::WithDownloads([&](const oru::OruTaskManager::Tasks& tasks) {
    const auto found = std::ranges::find_if(tasks, [&](const auto& task) {
      return task->id() > after && task->getSubType() == sub_type &&
             task->content_id().IsEqual(wanted);
    });
    if (found == tasks.end()) return oru::kTaskNotFound;
    *task_id = (*found)->id();
    return 0;
  });
}

int32_t kroDrebDownloadGetTaskInfo(KroDrebTaskId task_id, KroDrebDownloadTaskInfo* info) {
  if (info == nullptr) return oru::kBadArgument;
  return oru::WithValues(task_id, oru::ReadTaskInfo,
                         [&](const KroDrebDownloadTaskInfo& read) { *info = read; });
}

int32_t kroDrebGetTaskProgress(KroDrebTaskId task_id, KroDrebTaskProgress* progress) {
  if (progress == nullptr) return oru::kBadArgument;
  return oru::WithTask(task_id, [&](const oru::OruTask& task) {
    task.getProgress(*progress);
    return 0;
  });
}

int32_t kroDrebGetTaskInfoValueInt(KroDrebTaskId task_id, KroDrebTaskInfoValueId id,
                                   int64_t* value) {
  return kroDrebGetTaskInfoValueIntIndex(task_id, 0, id, value);
}

int32_t kroDrebGetTaskInfoValueIntIndex(KroDrebTaskId task_id, uint32_t index,
                                        KroDrebTaskInfoValueId id, int64_t* value) {
  const oru::InfoValue* info = oru::FindInfoValue(id, index);
  if (value == nullptr || info == nullptr || info->read_number == nullptr) return oru::kBadArgument;
  const oru::OruParamKey key = oru::key::OfItem(info->key, index);
  return oru::WithValues(
      task_id, [&](oru::StoredValues& values) { return info->read_number(values, key); },
      [&](int64_t number) { *value = number; });
}

int32_t kroDrebGetTaskInfoValueString(KroDrebTaskId task_id, KroDrebTaskInfoValueId id,
                                      char* buffer, uint32_t size, uint32_t* length) {
  return kroDrebGetTaskInfoValueStringIndex(task_id, 0, id, buffer, size, length);
}

int32_t kroDrebGetTaskInfoValueStringIndex(KroDrebTaskId task_id, uint32_t index,
                                           KroDrebTaskInfoValueId id, char* buffer, uint32_t size,
                                           uint32_t* length) {
  const oru::InfoValue* info = oru::FindInfoValue(id, index);
  if (buffer == nullptr || size == 0 || length == nullptr || info == nullptr ||
      info->read_number != nullptr) {
    return oru::kBadArgument;
  }
  const oru::OruParamKey key = oru::key::OfItem(info->key, index);
  return oru::WithValues(
      task_id, [&](oru::StoredValues& values) { return values.Get<oru::orustring>(key); },
      [&](const oru::orustring& text) { *length = text.copy(buffer, size); });
}
