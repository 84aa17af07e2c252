#include "dreb/engine/package_registration.h"

#include <cstring>

#include "dreb/base/ut.h"
#include "dreb/bdcopy/bd_copy.h"
#include "dreb/engine/jobs/job_truncate.h"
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
  // A run refuses an empty mask. If the console's language is unknown, the game gets the chunks of
  // all languages.
  const uint64_t language = OruFennoxUT::getSystemLanguageBit();
  values.set(key::kFennoxLanguageMask, language != 0 ? language : UINT64_MAX);
}

// Sets what every play-while-installing task has, except its content. `status` has the locus of
// each chunk.
int32_t SetFennox(OruParamTransaction& values, OruFennoxType type, std::string_view title_id,
                  std::string_view source, uint64_t size, const OruFennoxLocusList& status) {
  orustring installed;
  const int32_t result = OruTaskPathUtil::GetInstalledAppPkgFilePathName(title_id, installed);
  values.set(key::kFennoxType, type);
  values.set(key::kFennoxEngineStatus, status);
  values.set(key::kFennoxAppStatus, status);
  values.set(key::kItemDestination, installed);
  SetCounts(values, 1, size);
  SetItem(values, 0, source, size);
  return result;
}

// Sets the values of the task that copies a game from its disc, and makes the task's files. The
// package's file is created first, because the others may be outside the task's folder, and would
// remain there after a failure.
int32_t DescribeDiscCopy(std::string_view title_id, KroDrebTaskId id, OruParamTransaction& values) {
  orustring source, target, disc_bitmap;
  OruPkgInformation package;
  OruFennoxChunkResolver table;
  OruFennoxToDoList to_do;
  uint16_t scenario = 0;
  int32_t result = OruBdCopy::GetDiscPackagePath(title_id, source);
  if (result == 0) result = OruFennoxUT::LoadPackage(source, package, table, nullptr);
  if (result == 0) result = table.getDefaultScenarioId(scenario);
  if (result == 0) result = table.getScenario(to_do, scenario);
  if (result < 0) return result;
  OruTaskPathUtil::GetFullPath(id, OruTaskPathUtil::GetAppPkgFileName(), target);
  result = OruJobTruncate({target, package.package_size, nullptr}).Run();
  if (result < 0) return result;

  OruFennoxBitmap::CreateParam bitmap = OruBdCopy::DescribeBitmap(title_id, package);
  OruTaskPathUtil::ChangeExtensionForFennoxBitmap(target, bitmap.path);
  result = OruFennoxBitmap::Create(bitmap);
  if (result == 0) result = OruBdCopy::GetBitmapPath(title_id, disc_bitmap);
  if (result == 0) result = OruBdCopy::CreateBitmap(title_id, disc_bitmap, package);
  if (result < 0) return result;
  SetContent(values, package.content_id, "");
  values.set(key::kFennoxToDoList, to_do);
  values.set(key::kItemBitmapPath, disc_bitmap);
  return SetFennox(values, ORU_FENNOX_TYPE_DISC_COPY, title_id, source, package.package_size,
                   OruFennoxLocusList(table.getChunkCount(), ORU_FENNOX_LOCUS_LOCAL_SLOW));
}

// Sets the values of the task that fetches a game's other chunks. It doesn't copy the download's
// to-do list, because that has only the chunks that the game needs to start.
int32_t DescribeFollowUp(KroDrebTaskId download_id, OruParamTransaction& values) {
  OruFennoxLocusList status;  // stays empty if no chunk has been downloaded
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
  const int32_t result =
      SetFennox(values, local ? ORU_FENNOX_TYPE_LOCAL : ORU_FENNOX_TYPE_NETWORK,
                download.Get<orustring>(key::kTitleId), download.Get<orustring>(key::kItemSource),
                download.Get<uint64_t>(key::kItemLength), status);
  return download.result() < 0 ? download.result() : result;
}

int32_t AddFennox(OruTaskManager& manager, std::string_view title_id, KroDrebTaskId& id,
                  auto describe) {
  if (!OruTaskContentId::IsTitleId(title_id)) return kBadArgument;
  const auto unless_there = [&](KroDrebTaskId new_id, OruParamTransaction& values) {
    return manager.FindFennox(title_id) != nullptr ? kRefused : describe(new_id, values);
  };
  return manager.AddTask(KRO_DREB_TASK_TYPE_FENNOX, unless_there, id);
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

int32_t OruPackageFactory::RegisterDiscCopy(std::string_view title_id, KroDrebTaskId& id) {
  return WithTaskManager([&](OruTaskManager& manager) {
    return AddFennox(manager, title_id, id, [&](KroDrebTaskId task, OruParamTransaction& values) {
      return DescribeDiscCopy(title_id, task, values);
    });
  });
}

int32_t OruTaskManager::createFennoxTask(KroDrebTaskId download_id) {
  if (Find(download_id) == nullptr) return kTaskNotFound;
  orustring title_id;
  const int32_t result = OruParamExtraction::get(download_id, key::kTitleId, title_id);
  if (result < 0) return result;
  // A stopped task comes from an earlier installation, whose chunks are gone.
  if (const auto old = FindFennox(title_id); old != nullptr && old->Retire()) Delete(*old);
  KroDrebTaskId id;
  return AddFennox(*this, title_id, id, [&](KroDrebTaskId, OruParamTransaction& values) {
    return DescribeFollowUp(download_id, values);
  });
}

}  // namespace oru
