#include "dreb/engine/registration.h"

#include <algorithm>
#include <cstring>
#include <span>

#include "common_lib/json/no_memory.h"
#include "dreb/base/file/file_ut.h"
#include "dreb/base/file/task_path.h"
#include "dreb/base/http/http_url.h"
#include "dreb/bdcopy/bd_copy.h"
#include "dreb/engine/jobs/job_truncate.h"
#include "dreb/engine/tasks/task_manager.h"
#include "dreb/fennox/fennox_ut.h"
#include "dreb/package/cdn.h"
#include "dreb/package/yn_util.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/stored_values.h"
#include "dreb/task_types/task_path_util.h"

namespace oru {
namespace {

using Items = std::span<const KroDrebDownloadItemParam>;
using Paths = OruTaskPathUtil;
using Values = OruParamTransaction;

constexpr char kUploadParamFile[] = "upload_param.json";

std::string_view TextOf(const char* text) { return text != nullptr ? text : ""; }

int32_t WithManager(auto work) {
  const auto manager = OruTaskManager::GetInstance();
  if (manager == nullptr) return kNotInitialized;
  return kro::Json::OrNoMemory(kNoMemory, [&] { return work(*manager); });
}

int32_t Add(KroDrebTaskType type, KroDrebTaskId& id, auto describe) {
  return WithManager([&](OruTaskManager& manager) { return manager.AddTask(type, describe, id); });
}

// One reader fetches them all, so they are all on the web or none is.
bool AreItems(const KroDrebDownloadItemParam* items, uint32_t count) {
  if (items == nullptr || count == 0 || count > KRO_DREB_MAX_ITEMS) return false;
  return std::ranges::all_of(Items(items, count), [&](const auto& item) {
    return !TextOf(item.url).empty() &&
           OruHttpUrl::IsWeb(item.url) == OruHttpUrl::IsWeb(items->url);
  });
}

void SetCounts(Values& values, size_t item_count, uint64_t total_length) {
  values.set(key::kItemCount, static_cast<uint32_t>(item_count));
  values.set(key::kCurrentItem, uint32_t{0});
  values.set(key::kTotalLength, total_length);
  values.set(key::kTotalTransferred, uint64_t{0});
}

void SetItem(Values& values, uint32_t index, std::string_view source, uint64_t length) {
  values.set(key::OfItem(key::kItemSource, index), source);
  values.set(key::OfItem(key::kItemLength, index), length);
  values.set(key::OfItem(key::kItemTransferred, index), uint64_t{0});
}

void SetDownload(Values& values, KroDrebTaskSubType sub_type, std::string_view title,
                 std::string_view icon, Items items, KroDrebDownloadSourceType local_source) {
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

void SetContent(Values& values, const OruTaskContentId& content, std::string_view scenario) {
  orustring title_id;
  content.GetTitleId(title_id);
  values.set(key::kContentId, content.text());
  values.set(key::kTitleId, title_id);
  values.set(key::kFennoxScenario, scenario);
  // No run would take an empty mask, so a console without a language gets all.
  const uint64_t language = OruFennoxUT::getSystemLanguageBit();
  values.set(key::kFennoxLanguageMask, language != 0 ? language : UINT64_MAX);
}

orustring InTaskFolder(KroDrebTaskId id, const char* name) {
  orustring path;
  Paths::GetFullPath(id, name, path);
  return path;
}

// Adds the file to `made` only if there was none: it may be that of another task.
int32_t MakeTemporaryFile(const KroDrebDownloadItemParam& item, oruvector<orustring>& made) {
  const char* suffix = OruHttpUrl::IsWeb(item.url) ? ".net.temp" : ".bd.temp";
  const orustring path = orustring(item.save_path) + suffix;
  if (!OruTaskPath::isExist(path.c_str())) made.push_back(path);
  const int32_t result = OruFileUT::truncate(path.c_str(), item.size);
  return result < 0 ? result : OruFileUT::SyncDirectory(OruUT::getDirName(path.c_str()).c_str());
}

// A task outlasts a power cut, so its files must.
int32_t CopyDurably(const char* from, const orustring& to) {
  OruFileEx copy;
  int32_t result = OruFileUT::copy(from, to.c_str());
  if (result == 0) result = copy.Open(to.c_str(), 0);
  return result < 0 ? result : copy.Sync();
}

bool IsUpload(const OruUploadParam& param) {
  if (TextOf(param.path).empty() || TextOf(param.param_file).empty()) return false;
  if (param.sub_type == KRO_DREB_TASK_SUB_TYPE_MEDIA_1 ||
      param.sub_type == KRO_DREB_TASK_SUB_TYPE_MEDIA_3) {
    return param.service > KRO_DREB_UPLOAD_SERVICE_NONE &&
           param.service < KRO_DREB_UPLOAD_SERVICE_COUNT;
  }
  return (param.sub_type == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA ||
          param.sub_type == KRO_DREB_TASK_SUB_TYPE_CRASH_REPORT) &&
         param.service == KRO_DREB_UPLOAD_SERVICE_NONE;
}

int32_t DescribeUpload(const OruUploadParam& param, KroDrebTaskId id, Values& values) {
  uint64_t size = param.size;
  int32_t result = size == 0 ? OruFileUT::GetFileLength(param.path, size) : 0;
  if (result == 0) result = CopyDurably(param.param_file, InTaskFolder(id, kUploadParamFile));
  orustring path = param.path;
  if (param.sub_type == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) {
    path = InTaskFolder(id, "savdata.dat");
    const orustring icon = TextOf(param.icon_path).empty() ? "" : InTaskFolder(id, "icon.dat");
    if (result == 0) result = CopyDurably(param.path, path);
    if (result == 0 && !icon.empty()) result = CopyDurably(param.icon_path, icon);
    values.set(key::kIconPath, icon);
  }
  values.set(key::kSubType, param.sub_type);
  values.set(key::kUserId, param.user_id);
  values.set(key::kUploadParamFile, std::string_view(kUploadParamFile));
  if (param.service != KRO_DREB_UPLOAD_SERVICE_NONE) values.set(key::kUploadService, param.service);
  if (param.mime_type != nullptr) values.set(key::kUploadMimeType, TextOf(param.mime_type));
  SetCounts(values, 1, size);
  SetItem(values, 0, path, size);
  return result;
}

// What both kinds of play-while-installing task begin with. The caller adds the content.
int32_t SetFennox(Values& values, OruFennoxType type, std::string_view title_id,
                  std::string_view source, uint64_t size, const OruFennoxLocusList& status) {
  orustring installed;
  const int32_t result = Paths::GetInstalledAppPkgFilePathName(title_id, installed);
  values.set(key::kFennoxType, type);
  values.set(key::kFennoxEngineStatus, status);
  values.set(key::kFennoxAppStatus, status);
  values.set(key::kItemDestination, installed);
  SetCounts(values, 1, size);
  SetItem(values, 0, source, size);
  return result;
}

// The package's file comes first: nothing outside the task's folder is touched before it stands.
int32_t DescribeDiscCopy(std::string_view title_id, KroDrebTaskId id, Values& values) {
  orustring source, disc_bitmap;
  OruPkgInformation package;
  OruFennoxChunkResolver table;
  OruFennoxToDoList to_do;
  uint16_t scenario = 0;
  const orustring target = InTaskFolder(id, Paths::GetAppPkgFileName());
  int32_t result = OruBdCopy::GetDiscPackagePath(title_id, source);
  if (result == 0) result = OruFennoxUT::LoadPackage(source, package, table, nullptr);
  if (result == 0) result = table.getDefaultScenarioId(scenario);
  if (result == 0) result = table.getScenario(to_do, scenario);
  if (result == 0) result = OruJobTruncate({target, package.package_size, nullptr}).Run();
  if (result < 0) return result;

  OruFennoxBitmap::CreateParam bitmap = OruBdCopy::DescribeBitmap(title_id, package);
  Paths::ChangeExtensionForFennoxBitmap(target, bitmap.path);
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

// The download's to-do list is not taken over: it holds only the chunks that the game starts with.
int32_t DescribeFollowUp(KroDrebTaskId download_id, Values& values) {
  OruFennoxLocusList status;  // none if no chunk is done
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
  const auto unless_there = [&](KroDrebTaskId new_id, Values& values) {
    return manager.FindFennox(title_id) != nullptr ? kRefused : describe(new_id, values);
  };
  return manager.AddTask(KRO_DREB_TASK_TYPE_FENNOX, unless_there, id);
}

}  // namespace

int32_t OruTaskFactory::RegisterSystemUpdate(const KroDrebDownloadVogParam& param,
                                             KroDrebTaskId& id) {
  if (param.sub_type != KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE ||
      !AreItems(param.items, param.item_count)) {
    return kBadArgument;
  }
  const Items items(param.items, param.item_count);
  uint64_t total = 0;
  for (const auto& item : items) {
    if (!TextOf(item.save_path).starts_with('/') || item.size > INT64_MAX - total)
      return kBadArgument;
    total += item.size;
  }
  return WithManager([&](OruTaskManager& manager) {
    oruvector<orustring> made;
    const auto describe = [&](KroDrebTaskId, Values& values) {
      SetDownload(values, param.sub_type, TextOf(param.title), TextOf(param.icon_path), items,
                  param.source_type);
      SetCounts(values, items.size(), total);
      values.set(key::kForced, (param.options & KRO_DREB_DOWNLOAD_OPTION_FORCED) != 0);
      for (uint32_t i = 0; i < items.size(); ++i) {
        values.set(key::OfItem(key::kItemDestination, i), TextOf(items[i].save_path));
        if (const int32_t error = MakeTemporaryFile(items[i], made); error < 0) return error;
      }
      return 0;
    };
    const int32_t result = manager.AddTask(KRO_DREB_TASK_TYPE_DOWNLOAD, describe, id);
    if (result == 0) return 0;
    for (const orustring& path : made) {
      if (OruFileUT::IsFileExists(path.c_str())) OruFileUT::DeleteFile(path.c_str());
    }
    return result;
  });
}

int32_t OruTaskFactory::RegisterPatch(const KroDrebDownloadPatchParam& param, KroDrebTaskId& id) {
  OruTaskContentId content;
  if (param.sub_type != KRO_DREB_TASK_SUB_TYPE_PATCH || !AreItems(param.items, param.item_count) ||
      content.Assign(TextOf(param.content_id)) < 0) {
    return kBadArgument;
  }
  return Add(KRO_DREB_TASK_TYPE_DOWNLOAD, id, [&](KroDrebTaskId, Values& values) {
    SetDownload(values, param.sub_type, TextOf(param.title), TextOf(param.icon_url),
                {param.items, param.item_count}, param.source_type);
    SetCounts(values, param.item_count, 0);
    SetContent(values, content, "");
    const auto& version = param.downloadable_version;
    values.set(key::kPatchVersion, std::string_view(version, strnlen(version, sizeof version)));
    // A patch is applied whole, so the order of its chunks gains nothing.
    values.set(key::kSequentialOnly, true);
    if (orustring query; OruCdn::getCdnQueryGamePatch(query) >= 0)
      values.set(key::kCdnQuery, query);
    return 0;
  });
}

int32_t OruTaskFactory::RegisterPackage(const OruPackageParam& param, KroDrebTaskId& id) {
  OruTaskContentId content;
  if ((param.sub_type != KRO_DREB_TASK_SUB_TYPE_GAME &&
       param.sub_type != KRO_DREB_TASK_SUB_TYPE_ADD_ON &&
       param.sub_type != KRO_DREB_TASK_SUB_TYPE_AUTOMATIC) ||
      content.Assign(param.content_id) < 0) {
    return kBadArgument;
  }
  return WithManager([&](OruTaskManager& manager) {
    OruNewEntitlementMeta meta = {orustring(param.url), orustring(param.title),
                                  orustring(param.icon)};
    if (param.url.empty()) {
      const int32_t result =
          OruYnResolver::getNewEntitlementMeta(param.user_id, orustring(content.text()), meta);
      if (result < 0) return result;
      if (meta.package_url.empty()) return kBadData;
    }
    if (OruUT::isFakeFinalized()) OruYnDebugUT::fakeFinalizedPackageManifest(meta.package_url);
    const auto describe = [&](KroDrebTaskId, Values& values) {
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

int32_t OruTaskFactory::RegisterUpload(const OruUploadParam& param, KroDrebTaskId& id) {
  if (!IsUpload(param)) return kBadArgument;
  const int32_t result =
      Add(KRO_DREB_TASK_TYPE_UPLOAD, id,
          [&](KroDrebTaskId task, Values& values) { return DescribeUpload(param, task, values); });
  // Only now: a registration that fails takes its folder with it, and must not take the only save.
  if (result == 0 && param.move_files && param.sub_type == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) {
    OruFileUT::DeleteFile(param.path);
    if (!TextOf(param.icon_path).empty()) OruFileUT::DeleteFile(param.icon_path);
  }
  return result;
}

int32_t OruTaskFactory::RegisterDiscCopy(std::string_view title_id, KroDrebTaskId& id) {
  return WithManager([&](OruTaskManager& manager) {
    return AddFennox(manager, title_id, id, [&](KroDrebTaskId task, Values& values) {
      return DescribeDiscCopy(title_id, task, values);
    });
  });
}

int32_t OruTaskManager::createFennoxTask(KroDrebTaskId download_id) {
  if (Find(download_id) == nullptr) return kTaskNotFound;
  orustring title_id;
  const int32_t result = OruParamExtraction::get(download_id, key::kTitleId, title_id);
  if (result < 0) return result;
  KroDrebTaskId id;
  return AddFennox(*this, title_id, id, [&](KroDrebTaskId, Values& values) {
    return DescribeFollowUp(download_id, values);
  });
}

}  // namespace oru
