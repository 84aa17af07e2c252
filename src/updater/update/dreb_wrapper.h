// The updater calls the transfer engine only through these functions.
//
// This process never adds a task to the engine or removes one. To register a download, it boots the
// main processor, and the main system adds the task.
#pragma once

#include <cstdint>
#include <vector>

#include "dreb/task_types/records.h"
#include "updater/update/download_task.h"

namespace kro::Updater::Update::DrebWrapper {

// The engine's run state of a download that has not begun.
constexpr KroDrebTaskRunState kNotBegun = 0;
// The engine's run state while the download's bytes arrive.
constexpr KroDrebTaskRunState kTransferring = 2;
// The engine's run state when all bytes have arrived.
constexpr KroDrebTaskRunState kTransferred = 3;
// The engine's run state of a finished download.
constexpr KroDrebTaskRunState kComplete = 7;

// Boots the main processor to register a download, without checking which downloads the engine
// already holds.
int32_t RegisterTask();

// Boots the main processor to register `task`, unless the engine already holds a download that is
// at least as new. If `task` is system software, `held` becomes the id of that download. If none is
// new enough, `held` becomes the id of the engine's first download of system software, or -1 if
// there is none. If `task` is a patch, `held` becomes -1. Returns kBadArgument for a task without
// items, for a patch of 0 bytes, and for a task that is neither a patch nor system software.
int32_t RegisterIfNewer(const DownloadTask& task, KroDrebTaskId* held);

// Lists the engine's downloads of system software in the order of their ids, but not more than
// eight.
int32_t ListSystemUpdates(std::vector<KroDrebQueryTaskResult>* tasks);

// Reads the version that a download of system software installs. It is in the task's files, so the
// caller must hold the disk.
int32_t GetSdkVersion(KroDrebTaskId id, uint32_t* version);
// Reads the description of a download. It is in the task's files, so the caller must hold the disk.
int32_t GetDownloadTask(KroDrebTaskId id, DownloadTask* task);

// Returns a record of zeros, because nothing is transferred in this process.
inline KroDrebTaskProgress GetProgress(KroDrebTaskId) { return {}; }

}  // namespace kro::Updater::Update::DrebWrapper
