// The records with which a download is handed to the transfer engine, and the comparison of
// downloads. Nothing in this process calls this, because only the main system hands downloads to
// the engine.
#include <tuple>

#include "base/text.h"
#include "updater/events/updater_error.h"
#include "updater/update/download_task.h"

namespace kro::Updater::Update {
namespace {

// Fills what the records of both kinds of downloads have in common.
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

}  // namespace kro::Updater::Update
