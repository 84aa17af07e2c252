#include "updater/core/upsrv_tasks.h"

#include "base/text.h"
#include "updater/core/upsrv_core.h"
#include "updater/update/console.h"

using namespace kro::Updater;
using Update::Task, Update::TaskInfo, Update::TaskQueue;

namespace {

using Pointers = std::initializer_list<const void*>;

int32_t WithQueue(Pointers pointers, auto work) {
  return TheCore::With(pointers,
                       [&](UpsrvCore& core) { return core.task_manager().WithQueue(work); });
}

int32_t WithTask(int32_t id, Pointers pointers, auto work) {
  return WithQueue(pointers, [&](TaskQueue& queue) { return queue.WithTask(id, work); });
}

int32_t NotSupported(int32_t id, Pointers pointers) {
  return WithTask(id, pointers, [](Task&) { return kNotSupported; });
}

// Returns `refusal`, or kNotInitialized if the service is not started, because that error takes
// precedence.
int32_t Refuse(int32_t refusal) { return TheCore::Get() == nullptr ? kNotInitialized : refusal; }

KroUpsrvUpdateDownloadType DownloadTypeOf(KroDrebDownloadSourceType source) {
  if (source == KRO_DREB_DOWNLOAD_SOURCE_USB) return KRO_UPSRV_DOWNLOAD_USB;
  return source == KRO_DREB_DOWNLOAD_SOURCE_DISC ? KRO_UPSRV_DOWNLOAD_DISC
                                                 : KRO_UPSRV_DOWNLOAD_NETWORK;
}

// Returns whether the task provides the update that DoUpdate was asked for. A caller who wants the
// update from a disc or USB storage can also use one from the network, but only if its download is
// complete.
bool Serves(const TaskInfo& task, KroUpsrvUpdateDownloadType type, uint32_t version) {
  return task.download && task.download->sub_type == KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE &&
         task.download->source_type == KRO_DREB_DOWNLOAD_SOURCE_NETWORK &&
         task.download->GetSdkVersion() >= version && task.phase != KRO_UPSRV_TASK_FATAL_ERROR &&
         (type == KRO_UPSRV_DOWNLOAD_NETWORK || task.phase > KRO_UPSRV_TASK_DOWNLOADING);
}

// Fetches the update list and reports what it offers. Nothing is downloaded, because the flag
// KRO_UPSRV_CHECK_DOWNLOAD isn't set.
int32_t CheckAfresh(UpsrvCore& core) {
  KroUpsrvUpdateCheckParam param = {};
  param.forceLevel = KRO_UPSRV_FORCE_LEVEL_AVAILABLE;
  param.flags = KRO_UPSRV_CHECK_IGNORE_AUTO_DOWNLOAD;
  UpsrvUpdateChecker handle;
  KroUpsrvUpdateCheckResult result;
  return core.DoCheckSystem(handle, param, &result);
}

}  // namespace

int32_t kroUpsrvUpdateCreateUpdateTaskInt(int32_t* task_id) {
  return WithQueue({task_id}, [&](TaskQueue& queue) {
    *task_id = queue.CreateTask();
    return 0;
  });
}

int32_t kroUpsrvUpdateStartUpdateTaskInt(int32_t task_id) {
  return WithTask(task_id, {}, [](Task& task) { return task.Start(); });
}

int32_t kroUpsrvUpdateDestroyUpdateTaskInt(int32_t task_id) {
  return WithQueue({}, [&](TaskQueue& queue) { return queue.CancelTask(task_id); });
}

int32_t kroUpsrvUpdateSetUpdateModeInt(int32_t task_id) {
  return WithTask(task_id, {}, [](Task& task) { return task.DoUpdate(); });
}

int32_t kroUpsrvUpdateGetUpdateTaskMgrInfoInt(KroUpsrvUpdateTaskMgrInfo* info) {
  return WithQueue({info}, [&](TaskQueue& queue) {
    TaskInfo current;
    *info = {queue.GetCurrentTask(&current), queue.GetNumOfTask()};
    return 0;
  });
}

int32_t kroUpsrvUpdateGetUpdateTaskInfoInt(int32_t task_id, KroUpsrvUpdateTaskInfo* info) {
  return WithTask(task_id, {info}, [&](Task& found) {
    const TaskInfo task = found.info();
    info->state = task.phase;
    if (task.phase == KRO_UPSRV_TASK_FATAL_ERROR) return task.error_code;
    info->taskId = task_id;
    info->canceled = task.canceled;
    if (!task.download) return kBadState;
    info->downloadType = DownloadTypeOf(task.download->source_type);
    base::CopyTerminated(info->title, task.download->title);
    info->forced = task.download->forced;
    const auto& items = task.download->items();
    base::CopyTerminated(info->source, items.empty() ? "" : items.back().url);
    return 0;
  });
}

int32_t kroUpsrvUpdateGetDownloadProgressInt(int32_t task_id, KroUpsrvUpdateTaskState state,
                                             KroUpsrvUpdateProgressParams* progress) {
  if (progress == nullptr) return Refuse(kBadParameter);
  if (state != KRO_UPSRV_TASK_DOWNLOADING && state != KRO_UPSRV_TASK_IMAGE_WRITING) {
    return Refuse(kBadArgument);
  }
  return WithTask(task_id, {}, [&](Task& task) { return task.GetProgress(state, progress); });
}

int32_t kroUpsrvUpdateGetFeatureListInt(int32_t task_id, uint32_t size, char* buffer) {
  if (size == 0) return Refuse(kBadArgument);
  return WithTask(task_id, {buffer}, [&](Task&) {
    std::string url;
    const int32_t result =
        GetUpdateServerUrl("html", LanguageCode() + "/kx9-updatefeature.html", &url);
    if (result == 0) base::CopyPadded({buffer, size}, url);
    return result;
  });
}

int32_t kroUpsrvUpdateGetEulaDisplayInt(int32_t task_id, bool* display) {
  if (display != nullptr) *display = true;
  return NotSupported(task_id, {display});
}

int32_t kroUpsrvUpdateSetEulaAcceptInt(int32_t task_id, bool accept) {
  return accept ? NotSupported(task_id, {}) : Refuse(0);
}

int32_t kroUpsrvUpdateGetEulaStrLenInt(int32_t task_id, uint64_t* length) {
  return NotSupported(task_id, {length});
}

int32_t kroUpsrvUpdateGetEulaStrInt(int32_t task_id, uint64_t size, char* buffer) {
  return size == 0 ? Refuse(kBadArgument) : NotSupported(task_id, {buffer});
}

int32_t kroUpsrvUpdateDoUpdate(KroUpsrvUpdateDownloadType type, uint32_t version, int32_t* found) {
  return TheCore::With({found}, [&](UpsrvCore& core) {
    return core.task_manager().WithQueue([&](TaskQueue& queue) {
      TaskInfo current;
      const int32_t id = queue.GetCurrentTask(&current);
      if (Serves(current, type, version)) {
        *found = static_cast<int32_t>(current.download->GetSdkVersion());
        return queue.WithTask(id, [](Task& task) {
          task.SetRequester(Update::TaskRequester::kDoUpdate);
          return 0;
        });
      }
      if (type < KRO_UPSRV_DOWNLOAD_NETWORK || type > KRO_UPSRV_DOWNLOAD_DISC) return kBadArgument;
      queue.CancelTask(id);
      return type == KRO_UPSRV_DOWNLOAD_NETWORK ? CheckAfresh(core) : kNotSupported;
    });
  });
}

int32_t kroUpsrvUpdateDoLocalUpdateInt(const KroUpsrvInternalVogInfo* package, int32_t* held) {
  return TheCore::With({package, held}, [&](UpsrvCore& core) {
    *held = KRO_DREB_INVALID_TASK_ID;
    Update::DownloadTask download(KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE);
    download.title = base::FieldText(package->title);
    const int32_t added =
        download.AddItem({std::string(base::FieldText(package->source)),
                          Update::LocalVogPath(package->version), package->size, package->version});
    if (added != 0 || package->size == 0) return kBadArgument;
    return core.task_manager().WithQueue([&](TaskQueue& queue) {
      TaskInfo current;
      queue.CancelTask(queue.GetCurrentTask(&current));
      return core.task_manager().RequestDownload(download, held);
    });
  });
}

int32_t kroUpsrvUpdateExternalDeviceUpdateCheckInt(uint32_t request, char* label) {
  if (request == 0 || label == nullptr) return Refuse(kBadParameter);
  return WithQueue({}, [&](TaskQueue& queue) {
    TaskInfo current;
    const int32_t id = queue.GetCurrentTask(&current);
    if (current.download && current.download->source_type == KRO_DREB_DOWNLOAD_SOURCE_USB) {
      base::CopyPadded({label, 4}, current.download->title);
      return 0;
    }
    queue.CancelTask(id);
    return kNoUsbStorage;
  });
}

int32_t kroUpsrvGetRebootFlagInt() { return Update::TaskManager::kRebootFlag; }

int32_t kroUpsrvIsBusyInt() {
  return WithQueue({}, [](TaskQueue& queue) { return queue.IsBusy() ? 1 : 0; }) == 1;
}
