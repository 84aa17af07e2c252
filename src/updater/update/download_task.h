// The description of one download: a package of the system software, or the packages of a patch.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "dreb/task_types/records.h"

namespace kro::Updater::Update {

struct DownloadItem {
  std::string url;
  std::string save_path;
  uint64_t size = 0;
  uint32_t sdk_version = 0;  // of a system package: the version that it installs
  uint32_t version = 0;

  bool operator==(const DownloadItem&) const = default;
};

class DownloadTask {
 public:
  explicit DownloadTask(KroDrebTaskSubType type) : sub_type(type) {}

  // The item's address decides the source type. kBadArgument for one of no known source.
  int32_t AddItem(const DownloadItem& item);
  const std::vector<DownloadItem>& items() const { return items_; }
  uint64_t total_size() const;
  // The first item's, or 0.
  uint32_t GetSdkVersion() const { return items_.empty() ? 0 : items_.front().sdk_version; }

  // The records that the transfer engine takes. They point into this task and into `items`, which
  // is filled anew. kBadParameter for a task of the other sub type.
  int32_t Get(KroDrebDownloadVogParam* record, std::vector<KroDrebDownloadItemParam>* items) const;
  int32_t Get(KroDrebDownloadPatchParam* record,
              std::vector<KroDrebDownloadItemParam>* items) const;

  // The engine's id doesn't count.
  bool operator==(const DownloadTask& other) const;
  // Older, in the version of the patch or in that of any item of a system package; so of two tasks
  // each may be less. False unless both have the same sub type and as many items.
  bool operator<(const DownloadTask& other) const;
  bool operator>(const DownloadTask& other) const { return other < *this; }

  KroDrebTaskId dreb_task_id = KRO_DREB_INVALID_TASK_ID;
  KroDrebTaskSubType sub_type;
  KroDrebDownloadSourceType source_type = KRO_DREB_DOWNLOAD_SOURCE_NETWORK;
  std::string title;
  std::string icon;
  bool forced = false;
  // Of a patch.
  std::string title_id;
  std::string content_id;
  std::string current_patch_version;
  std::string download_patch_version;

 private:
  std::vector<DownloadItem> items_;
};

// By how the address begins.
std::optional<KroDrebDownloadSourceType> SourceTypeOf(std::string_view url);

// Where the main system keeps a system package of this version.
const char* LocalVogPath(uint32_t version);

// 105 for "01.05". Nothing for a text of more than five characters.
std::optional<uint32_t> PatchVersionNumber(std::string_view text);

}  // namespace kro::Updater::Update
