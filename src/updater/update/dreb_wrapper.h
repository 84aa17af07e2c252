// The updater's one door to the transfer engine.
//
// This process adds no task to the engine and takes none away. To register a download means here to
// boot the main processor, whose system makes the task.
#pragma once

#include <cstdint>
#include <vector>

#include "dreb/task_types/records.h"
#include "updater/update/download_task.h"

namespace kro::Updater::Update::DrebWrapper {

// What the run states of a system package's download mean to the updater.
constexpr KroDrebTaskRunState kNotBegun = 0;
constexpr KroDrebTaskRunState kTransferring = 2;
constexpr KroDrebTaskRunState kTransferred = 3;
constexpr KroDrebTaskRunState kComplete = 7;

// Asks for the boot, whatever the engine holds.
int32_t RegisterTask();

// The same, unless the engine holds a download that is as new. `*held` becomes the engine's task of
// a system package, or -1. kBadArgument for a task without items, a patch without bytes, or one of
// a third kind.
int32_t RegisterIfNewer(const DownloadTask& task, KroDrebTaskId* held);

// The first eight, by id.
int32_t ListSystemUpdates(std::vector<KroDrebQueryTaskResult>* tasks);

// These read the task's files, so the caller holds the disk.
int32_t GetSdkVersion(KroDrebTaskId id, uint32_t* version);
int32_t GetDownloadTask(KroDrebTaskId id, DownloadTask* task);

// Nothing is transferred in this process, so the record is all zero.
inline KroDrebTaskProgress GetProgress(KroDrebTaskId) { return {}; }

}  // namespace kro::Updater::Update::DrebWrapper
