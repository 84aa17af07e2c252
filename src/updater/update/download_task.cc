#include "updater/update/download_task.h"

#include "updater/events/updater_error.h"

namespace kro::Updater::Update {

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
