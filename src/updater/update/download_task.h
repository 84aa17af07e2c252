// Describes one download: a package of system software, or the packages of a patch.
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
  uint32_t sdk_version = 0;  // the version that a package of system software installs
  uint32_t version = 0;      // only passed on from and to the transfer engine

  bool operator==(const DownloadItem&) const = default;
};

class DownloadTask {
 public:
  explicit DownloadTask(KroDrebTaskSubType type) : sub_type(type) {}

  // Adds an item. The beginning of its address decides the task's source type. Returns kBadArgument
  // for an address of an unknown kind.
  int32_t AddItem(const DownloadItem& item);
  const std::vector<DownloadItem>& items() const { return items_; }
  uint64_t total_size() const;
  // Returns the version that the first item installs, or 0 without items.
  uint32_t GetSdkVersion() const { return items_.empty() ? 0 : items_.front().sdk_version; }

  KroDrebTaskId dreb_task_id = KRO_DREB_INVALID_TASK_ID;
  KroDrebTaskSubType sub_type;
  KroDrebDownloadSourceType source_type = KRO_DREB_DOWNLOAD_SOURCE_NETWORK;
  std::string title;
  std::string icon;
  bool forced = false;
  std::string title_id;                // only for a patch
  std::string content_id;              // only for a patch
  std::string current_patch_version;   // only for a patch
  std::string download_patch_version;  // only for a patch

  // ---- Nothing in this process calls these functions. They are in engine_records.cc

  // Fills the record with which the main system hands a download of system software to the transfer
  // engine. The record points into this task and into `items`, whose earlier contents are replaced.
  // Returns kBadParameter for a patch.
  int32_t Get(KroDrebDownloadVogParam* record, std::vector<KroDrebDownloadItemParam>* items) const;
  // Fills the record with which the main system hands a patch to the transfer engine. The record
  // points into this task and into `items`, whose earlier contents are replaced. Returns
  // kBadParameter unless this is a patch.
  int32_t Get(KroDrebDownloadPatchParam* record,
              std::vector<KroDrebDownloadItemParam>* items) const;

  // Compares everything but the engine's id.
  bool operator==(const DownloadTask& other) const;
  // Returns whether this is an older version than `other`: an older patch, or system software with
  // at least one older item. For tasks with several items, `a < b` and `b < a` can therefore both
  // be true. Returns false unless both are of the same sub type and have the same number of items.
  bool operator<(const DownloadTask& other) const;
  bool operator>(const DownloadTask& other) const { return other < *this; }

 private:
  std::vector<DownloadItem> items_;
};

// Returns what an address refers to: the network, a disc or USB storage. Returns nothing for any
// other address.
std::optional<KroDrebDownloadSourceType> SourceTypeOf(std::string_view url);

// Returns the path at which the main system keeps a package of system software of this version.
const char* LocalVogPath(uint32_t version);

// Returns the version of a patch as a number: 105 for "01.05". Returns nothing for a text of more
// than five characters.
std::optional<uint32_t> PatchVersionNumber(std::string_view text);

}  // namespace kro::Updater::Update
