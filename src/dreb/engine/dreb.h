// The transfer engine: its start, and questions about the tasks that it holds.
//
// Results are 0 or a code of dreb_error.h. A query checks its arguments first (kBadArgument), then
// that the engine is started (kNotInitialized), then that it holds the task (kTaskNotFound), and
// writes its outputs only on success. Queries are safe from any thread. Lists, the search and
// progress come from memory; all else is read from the task's files, so the caller holds the disk.
#pragma once

#include <cstdint>

#include "dreb/base/dreb_error.h"
#include "dreb/task_types/records.h"
#include "dreb/task_types/task_word.h"

// Restores the stored tasks on the caller's thread, which holds the disk; it may be read-only. The
// socket layer is started before. No task begins to run.
int32_t kroDrebInit(const KroDrebInitParam* param);
// A call that is under way ends as usual; until it has, a new start is refused.
int32_t kroDrebTerm();

// Lists the download tasks of a sub type, or all, without the first `offset` of them.
int32_t kroDrebDownloadQueryTask(uint32_t offset, uint32_t count, KroDrebTaskSubType sub_type,
                                 KroDrebTaskSortOrder order, KroDrebTaskFilter filter,
                                 uint32_t* listed, KroDrebQueryTaskResult* results);
// Only among patches: kNotSupported for another sub type. kBadArgument for what is no content id.
int32_t kroDrebDownloadFindTaskByContentId(const char* content_id, KroDrebTaskSubType sub_type,
                                           KroDrebTaskId* task_id);
// Texts that the task doesn't have are empty; long ones are cut.
int32_t kroDrebDownloadGetTaskInfo(KroDrebTaskId task_id, KroDrebDownloadTaskInfo* info);

int32_t kroDrebGetTaskProgress(KroDrebTaskId task_id, KroDrebTaskProgress* progress);

// A value that the task doesn't have gives kParamNotFound; but the source type and "forced" are 0
// then. `index` is below KRO_DREB_MAX_ITEMS for an item's value, and 0 for any other.
int32_t kroDrebGetTaskInfoValueInt(KroDrebTaskId task_id, KroDrebTaskInfoValueId id,
                                   int64_t* value);
int32_t kroDrebGetTaskInfoValueIntIndex(KroDrebTaskId task_id, uint32_t index,
                                        KroDrebTaskInfoValueId id, int64_t* value);
// Copies as much as fits and adds no terminator; `*length` becomes the number copied.
int32_t kroDrebGetTaskInfoValueString(KroDrebTaskId task_id, KroDrebTaskInfoValueId id,
                                      char* buffer, uint32_t size, uint32_t* length);
int32_t kroDrebGetTaskInfoValueStringIndex(KroDrebTaskId task_id, uint32_t index,
                                           KroDrebTaskInfoValueId id, char* buffer, uint32_t size,
                                           uint32_t* length);
