#include "dreb/engine/package_registration.h"

#include <cstring>

#include "dreb/base/ut.h"
#include "dreb/engine/registration_steps.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/package/cdn.h"
#include "dreb/package/yn_resolver.h"
#include "dreb/package/yn_util.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "dreb/task_types/task_path_util.h"

namespace oru {
namespace {

void SetContent(OruParamTransaction& values, const OruTaskContentId& content,
                std::string_view scenario) {
  orustring title_id;
  content.GetTitleId(title_id);
  values.set(key::kContentId, content.text());
  values.set(key::kTitleId, title_id);
  values.set(key::kFennoxScenario, scenario);
  // A run refuses an empty mask, so a console without a language gets the chunks of all.
  const uint64_t language = OruFennoxUT::getSystemLanguageBit();
  values.set(key::kFennoxLanguageMask, language != 0 ? language : UINT64_MAX);
}

// Sets the values of the task that fetches a game's other chunks. It doesn't take over the
// download's to-do list, because that has only the chunks that the game starts with.
int32_t DescribeFollowUp(KroDrebTaskId download_id, OruParamTransaction& values) {
  OruFennoxLocusList status;  // stays empty if no chunk is done
  const int32_t read = OruParamExtraction::get(download_id, key::kFennoxAppStatus, status);
  if (read < 0 && read != kParamNotFound) return read;
  StoredValues download(download_id);
  for (const OruParamKey text :
       {key::kContentId, key::kTitleId, key::kTitle, key::kIconPath, key::kCdnQuery,
        key::kFennoxScenario, key::kItemManifest, key::kItemValidators}) {
    values.set(text, download.Get<orustring>(text, ""));
  }
  values.set(key::kUserId, download.Get<int32_t>(key::kUserId, 0));
  values.set(key::kFennoxLanguageMask, download.Get<uint64_t>(key::kFennoxLanguageMask));
  const bool local = download.Get<int32_t>(key::kSourceType) != KRO_DREB_DOWNLOAD_SOURCE_NETWORK;
  values.set(key::kFennoxType, local ? ORU_FENNOX_TYPE_LOCAL : ORU_FENNOX_TYPE_NETWORK);
  values.set(key::kFennoxEngineStatus, status);
  values.set(key::kFennoxAppStatus, status);
  const auto size = download.Get<uint64_t>(key::kItemLength);
  SetCounts(values, 1, size);
  SetItem(values, 0, download.Get<orustring>(key::kItemSource), size);
  orustring installed;
  const int32_t result = OruTaskPathUtil::GetInstalledAppPkgFilePathName(
      download.Get<orustring>(key::kTitleId), installed);
  values.set(key::kItemDestination, installed);
  return download.result() < 0 ? download.result() : result;
}

}  // namespace

int32_t OruPackageFactory::RegisterPatch(const KroDrebDownloadPatchParam& param,
                                         KroDrebTaskId& id) {
  OruTaskContentId content;
  if (param.sub_type != KRO_DREB_TASK_SUB_TYPE_PATCH ||
      !AreDownloadItems(param.items, param.item_count) ||
      content.Assign(TextOf(param.content_id)) < 0) {
    return kBadArgument;
  }
  const auto describe = [&](KroDrebTaskId, OruParamTransaction& values) {
    SetDownload(values, param.sub_type, TextOf(param.title), TextOf(param.icon_url),
                {param.items, param.item_count}, param.source_type);
    SetCounts(values, param.item_count, 0);
    SetContent(values, content, "");
    const auto& version = param.downloadable_version;
    values.set(key::kPatchVersion, std::string_view(version, strnlen(version, sizeof version)));
    // A patch is applied as a whole, so there is nothing to gain from the order of its chunks.
    values.set(key::kSequentialOnly, true);
    if (orustring query; OruCdn::getCdnQueryGamePatch(query) >= 0)
      values.set(key::kCdnQuery, query);
    return 0;
  };
  return WithTaskManager([&](OruTaskManager& manager) {
    return manager.AddTask(KRO_DREB_TASK_TYPE_DOWNLOAD, describe, id);
  });
}

int32_t OruPackageFactory::RegisterPackage(const OruPackageParam& param, KroDrebTaskId& id) {
  OruTaskContentId content;
  if ((param.sub_type != KRO_DREB_TASK_SUB_TYPE_GAME &&
       param.sub_type != KRO_DREB_TASK_SUB_TYPE_ADD_ON &&
       param.sub_type != KRO_DREB_TASK_SUB_TYPE_AUTOMATIC) ||
      content.Assign(param.content_id) < 0) {
    return kBadArgument;
  }
  return WithTaskManager([&](OruTaskManager& manager) {
    OruNewEntitlementMeta meta = {orustring(param.url), orustring(param.title),
                                  orustring(param.icon)};
    if (param.url.empty()) {
      const int32_t result =
          OruYnResolver::getNewEntitlementMeta(param.user_id, orustring(content.text()), meta);
      if (result < 0) return result;
      if (meta.package_url.empty()) return kBadData;
    }
    if (OruUT::isFakeFinalized()) OruYnDebugUT::fakeFinalizedPackageManifest(meta.package_url);
    const auto describe = [&](KroDrebTaskId, OruParamTransaction& values) {
      const KroDrebDownloadItemParam item = {meta.package_url.c_str(), nullptr, 0, 0, 0};
      SetDownload(values, param.sub_type, meta.title, meta.icon_url, {&item, 1},
                  KRO_DREB_DOWNLOAD_SOURCE_USB);
      SetCounts(values, 1, 0);
      SetContent(values, content, param.scenario);
      values.set(key::kUserId, param.user_id);
      values.set(key::kSequentialOnly, param.sequential_only);
      if (orustring query; OruCdn::getCdnQueryGamePkg(param.user_id, query) >= 0) {
        values.set(key::kCdnQuery, query);
      }
      return 0;
    };
    return manager.AddTask(KRO_DREB_TASK_TYPE_DOWNLOAD, describe, id);
  });
}

int32_t OruTaskManager::createFennoxTask(KroDrebTaskId download_id) {
  if (Find(download_id) == nullptr) return kTaskNotFound;
  orustring title_id;
  const int32_t result = OruParamExtraction::get(download_id, key::kTitleId, title_id);
  if (result < 0) return result;
  if (!OruTaskContentId::IsTitleId(title_id)) return kBadArgument;
  const auto describe = [&](KroDrebTaskId, OruParamTransaction& values) {
    return FindFennox(title_id) != nullptr ? kRefused : DescribeFollowUp(download_id, values);
  };
  KroDrebTaskId id;
  return AddTask(KRO_DREB_TASK_TYPE_FENNOX, describe, id);
}

}  // namespace oru
