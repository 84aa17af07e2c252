// Steps that the registrations of several kinds of task share. Only this folder includes this
// header.
#pragma once

#include <cstdint>
#include <span>
#include <string_view>

#include "common_lib/json/no_memory.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/param/param_transaction.h"
#include "dreb/engine/tasks/task_manager.h"
#include "dreb/task_types/records.h"

namespace oru {

using OruDownloadItems = std::span<const KroDrebDownloadItemParam>;

// Calls `work` with the task manager, to register a task. Returns kNotInitialized unless the engine
// is started, and kNoFreeSpace if the disk is nearly full.
int32_t WithTaskManager(auto work) {
  const auto manager = OruTaskManager::GetInstance();
  if (manager == nullptr) return kNotInitialized;
  return kro::Json::OrNoMemory(kNoMemory, [&] {
    const int32_t error = OruFileUT::CheckUserFreeSpace();
    return error < 0 ? error : work(*manager);
  });
}

// Returns an empty text for a null pointer.
inline std::string_view TextOf(const char* text) { return text != nullptr ? text : ""; }

// Returns whether a caller's items can be downloaded by one task. The same reader fetches all of
// them, so either all or none must be on the web.
bool AreDownloadItems(const KroDrebDownloadItemParam* items, uint32_t count);

// Sets how many items the task has, and their total length. Marks nothing as transferred yet.
void SetCounts(OruParamTransaction& values, size_t item_count, uint64_t total_length);

// Sets an item's source and its length. Marks nothing of it as transferred yet.
void SetItem(OruParamTransaction& values, uint32_t index, std::string_view source, uint64_t length);

// Sets the values that every download has, including its items. `local_source` is the source type
// if the items aren't on the web.
void SetDownload(OruParamTransaction& values, KroDrebTaskSubType sub_type, std::string_view title,
                 std::string_view icon, OruDownloadItems items,
                 KroDrebDownloadSourceType local_source);

}  // namespace oru
