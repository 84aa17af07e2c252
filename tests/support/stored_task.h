// Tasks of the transfer engine as the main system leaves them on the disk. The files are written
// directly on the host and without the engine's code, so the process may have the disk mounted
// read-only. Write them before the engine starts (kroDrebInit).
//
//   StoredTask task = StoredSystemUpdate(0x01700000);
//   task[oru::key::kRunState] = 3;
//   WriteStoredTask(device, 0x2a, task);
#pragma once

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <map>
#include <string>
#include <type_traits>

#include "dreb/task_types/keys.h"
#include "dreb/task_types/records.h"
#include "support/device.h"
#include "support/files.h"

// A parameter of a task: a text or a number. A number takes as many bytes as its type.
struct StoredValue {
  StoredValue() = default;
  StoredValue(const char* text) : bytes(text) {}
  StoredValue(std::string text) : bytes(std::move(text)) {}
  template <typename T>
  requires std::is_integral_v<T> || std::is_enum_v<T> StoredValue(T number)
      : bytes(reinterpret_cast<const char*>(&number), sizeof number) {}

  std::string bytes;
};

// The parameters of a task by their keys (oru::key).
using StoredTask = std::map<uint32_t, StoredValue>;

// Returns the task's folder on the host.
inline std::filesystem::path StoredTaskFolder(const TestDevice& device, int32_t id) {
  char name[9];
  snprintf(name, sizeof name, "%08x", id);
  return device.user_partition() / "dreb/task" / name;
}

inline void WriteStoredTask(const TestDevice& device, int32_t id, const StoredTask& task) {
  std::string file(4, '\0');
  for (const auto& [key, value] : task) {
    const std::string size = StoredValue(static_cast<uint32_t>(value.bytes.size())).bytes;
    file += StoredValue(key).bytes + size + size + value.bytes;
  }
  WriteFile(StoredTaskFolder(device, id) / "d1.pdb", file);
  WriteFile(StoredTaskFolder(device, id) / "f0.pdb", "");
}

// Returns a download of one item of 1000 bytes that hasn't begun yet.
inline StoredTask StoredDownload(KroDrebTaskSubType sub_type) {
  using namespace oru::key;
  return {{kType, KRO_DREB_TASK_TYPE_DOWNLOAD},
          {kSubType, sub_type},
          {kRunState, 0},
          {kSourceType, KRO_DREB_DOWNLOAD_SOURCE_NETWORK},
          {kTotalTransferred, uint64_t{0}},
          {kTotalLength, uint64_t{1000}},
          {kItemCount, 1},
          {kCurrentItem, 0},
          {kItemSource, "http://127.0.0.1/item"},
          {kItemDestination, "/user/download/item"},
          {kItemLength, uint64_t{1000}},
          {kItemTransferred, uint64_t{0}},
          {kItemVersion, 0},
          {kItemSdkVersion, 0}};
}

inline StoredTask StoredSystemUpdate(uint32_t sdk_version) {
  StoredTask task = StoredDownload(KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE);
  task[oru::key::kItemSdkVersion] = sdk_version;
  return task;
}

// Returns a download of a patch. `content_id` has 36 characters, and `version` is like "01.05".
inline StoredTask StoredPatch(const std::string& content_id, const std::string& version) {
  StoredTask task = StoredDownload(KRO_DREB_TASK_SUB_TYPE_PATCH);
  task[oru::key::kContentId] = content_id;
  task[oru::key::kPatchVersion] = version;
  return task;
}
