// The update service's functions for update tasks (update/task.h). Nothing in this process calls
// them, because only the main system installs updates.
//
// There is a task for each unfinished system update from the network that the transfer engine held
// when the service was started, and for each that was made with these functions. What upsrv.h says
// about threads and results applies here too. In addition, a function returns kNoSuchTask for an
// unknown task id, and kNotInitialized if the service was started without the transfer engine.
#pragma once

#include <cstdint>

#include "updater/events/updater_error.h"
#include "updater/update/task.h"

enum KroUpsrvUpdateDownloadType : int32_t {
  KRO_UPSRV_DOWNLOAD_NETWORK = 0,
  KRO_UPSRV_DOWNLOAD_USB = 1,
  KRO_UPSRV_DOWNLOAD_DISC = 2,
};

struct KroUpsrvUpdateTaskMgrInfo {
  int32_t currentTaskId;  // the first task that is not cancelled, or -1
  int32_t taskCount;      // how many tasks are not cancelled
};

struct KroUpsrvUpdateTaskInfo {
  int32_t taskId;
  KroUpsrvUpdateTaskState state;
  KroUpsrvUpdateDownloadType downloadType;
  char title[11];
  uint8_t forced;
  uint8_t canceled;
  char source[1025];  // the address of the last item
};

// Describes a package of system software that was not downloaded, but is on a disc or on USB
// storage.
struct KroUpsrvInternalVogInfo {
  uint64_t size;
  char source[1025];
  char title[11];
  uint32_t version;
};

// Makes a task. It has no download, so it can't be started.
int32_t kroUpsrvUpdateCreateUpdateTaskInt(int32_t* task_id);
int32_t kroUpsrvUpdateStartUpdateTaskInt(int32_t task_id);
int32_t kroUpsrvUpdateDestroyUpdateTaskInt(int32_t task_id);
// Lets a task in the phase "waiting for update" continue. Despite its name, it sets no mode.
int32_t kroUpsrvUpdateSetUpdateModeInt(int32_t task_id);

int32_t kroUpsrvUpdateGetUpdateTaskMgrInfoInt(KroUpsrvUpdateTaskMgrInfo* info);
// Describes a task. If the task has failed, the function writes only its state and returns its
// error code.
int32_t kroUpsrvUpdateGetUpdateTaskInfoInt(int32_t task_id, KroUpsrvUpdateTaskInfo* info);
// Reads a task's progress in the phase "downloading". For "image writing" it returns 0, but writes
// nothing, and for any other phase it returns kBadArgument. If `progress` is null, it returns
// kBadParameter.
int32_t kroUpsrvUpdateGetDownloadProgressInt(int32_t task_id, KroUpsrvUpdateTaskState state,
                                             KroUpsrvUpdateProgressParams* progress);
// Stores in `buffer` the address of the page that describes what is new in the update. If it fills
// the whole buffer, it has no final NUL.
int32_t kroUpsrvUpdateGetFeatureListInt(int32_t task_id, uint32_t size, char* buffer);

// Returns kNotSupported, because only the main system shows licence terms. It still sets `*display`
// to true.
int32_t kroUpsrvUpdateGetEulaDisplayInt(int32_t task_id, bool* display);
// Returns kNotSupported for an acceptance, and 0 for a refusal.
int32_t kroUpsrvUpdateSetEulaAcceptInt(int32_t task_id, bool accept);
// Returns kNotSupported and writes nothing.
int32_t kroUpsrvUpdateGetEulaStrLenInt(int32_t task_id, uint64_t* length);
// Returns kNotSupported and writes nothing.
int32_t kroUpsrvUpdateGetEulaStrInt(int32_t task_id, uint64_t size, char* buffer);

// Asks for an update to at least `version`.
//
// If the current task downloads such an update from the network, `*found` becomes the update's
// version. From then on, a system check with KRO_UPSRV_FORCE_LEVEL_AVAILABLE reports an update
// without fetching the update list.
//
// Otherwise the current task is cancelled. Then, for a download from the network, the function runs
// a system check and returns its result code; for other types it returns kNotSupported.
int32_t kroUpsrvUpdateDoUpdate(KroUpsrvUpdateDownloadType type, uint32_t version, int32_t* found);
// Cancels the current task. Then, unless the transfer engine already holds a package that is as
// new, boots the main processor, so that the main system registers this one. `*held` becomes the id
// of the engine's task, or -1 if it holds none.
int32_t kroUpsrvUpdateDoLocalUpdateInt(const KroUpsrvInternalVogInfo* package, int32_t* held);
// If the current task comes from USB storage, `label` gets the first four bytes of its title.
// Otherwise the task is cancelled, and the function returns kNoUsbStorage. Returns kBadParameter if
// `request` is 0 or `label` is null.
int32_t kroUpsrvUpdateExternalDeviceUpdateCheckInt(uint32_t request, char* label);

// Returns 1 if the console has just rebooted into an update, else 0. In this process it is always
// 0. The service need not be started.
int32_t kroUpsrvGetRebootFlagInt();
// Returns 1 if the first task is reading its package or writing the image. Otherwise returns 0,
// even before the service is started.
int32_t kroUpsrvIsBusyInt();
