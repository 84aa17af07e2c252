#include "updater/update/download_task.h"

#include <tuple>

#include "base/text.h"
#include "updater/events/updater_error.h"

namespace kro::Updater::Update {
namespace {

// What the two records have in common.
template <typename Record>
Record Describe(const DownloadTask& task, std::vector<KroDrebDownloadItemParam>* items) {
  items->clear();
  for (const DownloadItem& item : task.items()) {
    items->push_back(
        {item.url.c_str(), item.save_path.c_str(), item.size, item.version, item.sdk_version});
  }
  Record record = {};
  record.sub_type = task.sub_type;
  record.source_type = task.source_type;
  record.total_size = task.total_size();
  record.title = task.title.empty() ? "NO TITLE" : task.title.c_str();
  record.items = items->empty() ? nullptr : items->data();
  record.item_count = static_cast<uint32_t>(items->size());
  return record;
}

}  // namespace

int32_t DownloadTask::AddItem(const DownloadItem& item) {
  const auto source = SourceTypeOf(item.url);
  if (!source) return kBadArgument;
  items_.push_back(item);
  source_type = *source;
  return 0;
}

uint64_t DownloadTask::total_size() const {
  uint64_t size = 0;
  for (const DownloadItem& item : items_) size += item.size;
  return size;
}

int32_t DownloadTask::Get(KroDrebDownloadVogParam* record,
                          std::vector<KroDrebDownloadItemParam>* items) const {
  if (sub_type != KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE) return kBadParameter;
  *record = Describe<KroDrebDownloadVogParam>(*this, items);
  record->icon_path = icon.c_str();
  if (source_type != KRO_DREB_DOWNLOAD_SOURCE_NETWORK) {
    record->options |= KRO_DREB_DOWNLOAD_OPTION_LOCAL_SOURCE;
  }
  if (forced) record->options |= KRO_DREB_DOWNLOAD_OPTION_FORCED;
  return 0;
}

int32_t DownloadTask::Get(KroDrebDownloadPatchParam* record,
                          std::vector<KroDrebDownloadItemParam>* items) const {
  if (sub_type != KRO_DREB_TASK_SUB_TYPE_PATCH) return kBadParameter;
  *record = Describe<KroDrebDownloadPatchParam>(*this, items);
  record->icon_url = icon.c_str();
  base::CopyPadded(record->current_version, current_patch_version);
  base::CopyPadded(record->downloadable_version, download_patch_version);
  record->content_id = content_id.c_str();
  return 0;
}

bool DownloadTask::operator==(const DownloadTask& other) const {
  const auto description = [](const DownloadTask& task) {
    return std::tie(task.sub_type, task.source_type, task.title, task.icon, task.forced,
                    task.title_id, task.content_id, task.current_patch_version,
                    task.download_patch_version, task.items_);
  };
  return description(*this) == description(other);
}

bool DownloadTask::operator<(const DownloadTask& other) const {
  if (sub_type != other.sub_type || items_.size() != other.items_.size()) return false;
  if (sub_type == KRO_DREB_TASK_SUB_TYPE_PATCH) {
    return PatchVersionNumber(download_patch_version) <
           PatchVersionNumber(other.download_patch_version);
  }
  if (sub_type != KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE) return false;
  for (size_t i = 0; i < items_.size(); ++i) {
    if (items_[i].sdk_version < other.items_[i].sdk_version) return true;
  }
  return false;
}

std::optional<KroDrebDownloadSourceType> SourceTypeOf(std::string_view url) {
  if (url.starts_with("http")) return KRO_DREB_DOWNLOAD_SOURCE_NETWORK;
  if (url.starts_with("/mnt/disc")) return KRO_DREB_DOWNLOAD_SOURCE_DISC;
  if (url.starts_with("/mnt/usb")) return KRO_DREB_DOWNLOAD_SOURCE_USB;
  return std::nullopt;
}

const char* LocalVogPath(uint32_t version) {
  return version > 0x930000 ? "/update/KX9UPDATE.VOG" : "/update/MERUNUPDATE.VOG";
}

std::optional<uint32_t> PatchVersionNumber(std::string_view text) {
  if (text.size() > 5) return std::nullopt;
  uint32_t number = 0;
  for (const char c : text) {
    if (c != '.') number = number * 10 + static_cast<uint32_t>(c - '0');
  }
  return number;
}

}  // namespace kro::Updater::Update
