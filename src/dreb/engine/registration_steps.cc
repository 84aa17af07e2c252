#include "dreb/engine/registration_steps.h"

#include <algorithm>

#include "dreb/base/http/http_url.h"
#include "dreb/task_types/keys.h"

namespace oru {

bool AreDownloadItems(const KroDrebDownloadItemParam* items, uint32_t count) {
  if (items == nullptr || count == 0 || count > KRO_DREB_MAX_ITEMS) return false;
  return std::ranges::all_of(OruDownloadItems(items, count), [&](const auto& item) {
    return !TextOf(item.url).empty() &&
           OruHttpUrl::IsWeb(item.url) == OruHttpUrl::IsWeb(items->url);
  });
}

void SetCounts(OruParamTransaction& values, size_t item_count, uint64_t total_length) {
  values.set(key::kItemCount, static_cast<uint32_t>(item_count));
  values.set(key::kCurrentItem, uint32_t{0});
  values.set(key::kTotalLength, total_length);
  values.set(key::kTotalTransferred, uint64_t{0});
}

void SetItem(OruParamTransaction& values, uint32_t index, std::string_view source,
             uint64_t length) {
  values.set(key::OfItem(key::kItemSource, index), source);
  values.set(key::OfItem(key::kItemLength, index), length);
  values.set(key::OfItem(key::kItemTransferred, index), uint64_t{0});
}

void SetDownload(OruParamTransaction& values, KroDrebTaskSubType sub_type, std::string_view title,
                 std::string_view icon, OruDownloadItems items,
                 KroDrebDownloadSourceType local_source) {
  if (local_source != KRO_DREB_DOWNLOAD_SOURCE_DISC) local_source = KRO_DREB_DOWNLOAD_SOURCE_USB;
  values.set(key::kSubType, sub_type);
  values.set(key::kTitle, title);
  values.set(key::kIconPath, icon);
  values.set(key::kSourceType,
             OruHttpUrl::IsWeb(items[0].url) ? KRO_DREB_DOWNLOAD_SOURCE_NETWORK : local_source);
  for (uint32_t i = 0; i < items.size(); ++i) {
    SetItem(values, i, items[i].url, items[i].size);
    values.set(key::OfItem(key::kItemVersion, i), items[i].version);
    values.set(key::OfItem(key::kItemSdkVersion, i), items[i].sdk_version);
  }
}

}  // namespace oru
