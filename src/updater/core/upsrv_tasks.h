// The update service's requests about update tasks (update/task.h), by the rules of upsrv.h.
//
// The tasks are the system updates that the transfer engine held at the start, and those made here.
// An unknown id gives kNoSuchTask. If the service has started without the engine, all that needs a
// task gives kNotInitialized.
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
  int32_t currentTaskId;  // the first that is not cancelled, or -1
  int32_t taskCount;      // without the cancelled
};

struct KroUpsrvUpdateTaskInfo {
  int32_t taskId;
  KroUpsrvUpdateTaskState state;
  KroUpsrvUpdateDownloadType downloadType;
  char title[11];
  uint8_t forced;
  uint8_t canceled;
  char source[1025];  // of the last item
};

// A system package that lies somewhere already.
struct KroUpsrvInternalVogInfo {
  uint64_t size;
  char source[1025];
  char title[11];
  uint32_t version;
};

// A new task has no download, so it can't be started.
int32_t kroUpsrvUpdateCreateUpdateTaskInt(int32_t* task_id);
int32_t kroUpsrvUpdateStartUpdateTaskInt(int32_t task_id);
int32_t kroUpsrvUpdateDestroyUpdateTaskInt(int32_t task_id);
// The "mode" is the id of the task that is to go on from "waiting for update".
int32_t kroUpsrvUpdateSetUpdateModeInt(int32_t mode);

int32_t kroUpsrvUpdateGetUpdateTaskMgrInfoInt(KroUpsrvUpdateTaskMgrInfo* info);
// Of a task that has failed only the state is written, and the result is its error code.
int32_t kroUpsrvUpdateGetUpdateTaskInfoInt(int32_t task_id, KroUpsrvUpdateTaskInfo* info);
// `state` is "downloading" or "image writing". kBadParameter without `progress`.
int32_t kroUpsrvUpdateGetDownloadProgressInt(int32_t task_id, KroUpsrvUpdateTaskState state,
                                             KroUpsrvUpdateProgressParams* progress);
// The address of the page that tells what is new. One that fills the buffer is not terminated.
int32_t kroUpsrvUpdateGetFeatureListInt(int32_t task_id, uint32_t size, char* buffer);

// Licence terms are the main system's business: kNotSupported. `*display` is true all the same, and
// to decline always succeeds.
int32_t kroUpsrvUpdateGetEulaDisplayInt(int32_t task_id, bool* display);
int32_t kroUpsrvUpdateSetEulaAcceptInt(int32_t task_id, bool accept);
int32_t kroUpsrvUpdateGetEulaStrLenInt(int32_t task_id, uint64_t* length);
int32_t kroUpsrvUpdateGetEulaStrInt(int32_t task_id, uint64_t size, char* buffer);

// If the current task brings at least `version` from the network, `*found` becomes its version, and
// system checks say "available" from now on without asking. Otherwise that task is destroyed, and
// the result is that of a fresh system check; kNotSupported for the other download types.
int32_t kroUpsrvUpdateDoUpdate(KroUpsrvUpdateDownloadType type, uint32_t version, int32_t* found);
// Destroys the current task, and has the package registered in its place. `*held` is the transfer
// engine's task that it was compared with, or -1.
int32_t kroUpsrvUpdateDoLocalUpdateInt(const KroUpsrvInternalVogInfo* package, int32_t* held);
// If the current task comes from USB storage, `label` gets four bytes of its title. Any other is
// destroyed, and the result is kNoUsbStorage. kBadParameter for a request of 0 or no `label`.
int32_t kroUpsrvUpdateExternalDeviceUpdateCheckInt(uint32_t request, char* label);

// 1 or 0, also before the start.
int32_t kroUpsrvGetRebootFlagInt();
int32_t kroUpsrvIsBusyInt();
