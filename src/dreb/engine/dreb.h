// The transfer engine: its start and end, and queries about its tasks.
//
// Results are 0 or a code of dreb_error.h. A query first checks its arguments (kBadArgument), then
// whether the engine is started (kNotInitialized), and then whether the engine has the task
// (kTaskNotFound). It writes its outputs only on success.
//
// Queries may be made from any thread. The list of tasks, the search for a task, and its progress
// come from memory. All other answers are read from the task's files, so the caller has to hold the
// disk (system/power_control/disk_hold.h).
#pragma once

#include <cstdint>

#include "dreb/base/dreb_error.h"
#include "dreb/task_types/records.h"
#include "dreb/task_types/task_word.h"

// Starts the engine and restores the stored tasks. No task begins to run. The socket layer must be
// started, and the caller has to hold the disk, which may be read-only.
int32_t kroDrebInit(const KroDrebInitParam* param);
// Ends the engine. Queries that have already begun still get their answers. Until the last of them
// has returned, kroDrebInit fails.
int32_t kroDrebTerm();

// Lists the download tasks of a sub type, or all of them for KRO_DREB_TASK_SUB_TYPE_NONE. Skips the
// first `offset` of them, and writes at most `count` results.
int32_t kroDrebDownloadQueryTask(uint32_t offset, uint32_t count, KroDrebTaskSubType sub_type,
                                 KroDrebTaskSortOrder order, KroDrebTaskFilter filter,
                                 uint32_t* listed, KroDrebQueryTaskResult* results);
// Finds the first of a patch's download tasks, or the next one after the task `after`. Returns
// kNotSupported for any other sub type, and kBadArgument if `content_id` isn't a content id.
int32_t kroDrebDownloadFindTaskByContentId(const char* content_id, KroDrebTaskSubType sub_type,
                                           KroDrebTaskId* task_id,
                                           KroDrebTaskId after = KRO_DREB_INVALID_TASK_ID);
// Reads the task's title, its icon and the time of its notification. A text that the task doesn't
// have is empty, and one that is too long is truncated.
int32_t kroDrebDownloadGetTaskInfo(KroDrebTaskId task_id, KroDrebDownloadTaskInfo* info);

int32_t kroDrebGetTaskProgress(KroDrebTaskId task_id, KroDrebTaskProgress* progress);

// Reads an integer of the task, or of its first item. Returns kParamNotFound if it isn't stored.
// Exceptions are the source type and "forced", which are 0 in that case.
int32_t kroDrebGetTaskInfoValueInt(KroDrebTaskId task_id, KroDrebTaskInfoValueId id,
                                   int64_t* value);
// Reads an integer of the task's item `index`, which has to be less than KRO_DREB_MAX_ITEMS. For a
// value of the task itself `index` is 0. Returns the same results as kroDrebGetTaskInfoValueInt.
int32_t kroDrebGetTaskInfoValueIntIndex(KroDrebTaskId task_id, uint32_t index,
                                        KroDrebTaskInfoValueId id, int64_t* value);
// Reads a text of the task, or of its first item. Copies as much as fits and adds no terminator.
// `*length` becomes the number of bytes copied. Returns kParamNotFound if the text isn't stored.
int32_t kroDrebGetTaskInfoValueString(KroDrebTaskId task_id, KroDrebTaskInfoValueId id,
                                      char* buffer, uint32_t size, uint32_t* length);
// Reads a text of the task's item `index`, which has to be less than KRO_DREB_MAX_ITEMS. For a text
// of the task itself `index` is 0. Otherwise the same as kroDrebGetTaskInfoValueString.
int32_t kroDrebGetTaskInfoValueStringIndex(KroDrebTaskId task_id, uint32_t index,
                                           KroDrebTaskInfoValueId id, char* buffer, uint32_t size,
                                           uint32_t* length);
