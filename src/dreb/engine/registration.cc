#include "dreb/engine/registration.h"

#include "dreb/base/file/file_ut.h"
#include "dreb/base/file/task_path.h"
#include "dreb/base/http/http_url.h"
#include "dreb/base/ut.h"
#include "dreb/engine/registration_steps.h"
#include "dreb/task_types/keys.h"
#include "dreb/task_types/task_path_util.h"

namespace oru {
namespace {

constexpr char kUploadParamFile[] = "upload_param.json";

orustring InTaskFolder(KroDrebTaskId id, const char* name) {
  orustring path;
  OruTaskPathUtil::GetFullPath(id, name, path);
  return path;
}

// Creates the temporary file of an item. If the file is new, it is added to `made`, and is deleted
// if the registration fails. A file that already exists may belong to another task.
int32_t MakeTemporaryFile(const KroDrebDownloadItemParam& item, oruvector<orustring>& made) {
  const char* suffix = OruHttpUrl::IsWeb(item.url) ? ".net.temp" : ".bd.temp";
  const orustring path = orustring(item.save_path) + suffix;
  if (!OruTaskPath::isExist(path.c_str())) made.push_back(path);
  const int32_t result = OruFileUT::truncate(path.c_str(), item.size);
  return result < 0 ? result : OruFileUT::SyncDirectory(OruUT::getDirName(path.c_str()).c_str());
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

int32_t DescribeUpload(const OruUploadParam& param, KroDrebTaskId id, OruParamTransaction& values) {
  uint64_t size = param.size;
  int32_t result = size == 0 ? OruFileUT::GetFileLength(param.path, size) : 0;
  const orustring parameters = InTaskFolder(id, kUploadParamFile);
  if (result == 0) result = OruFileUT::copy(param.param_file, parameters.c_str());
  orustring path = param.path;
  if (param.sub_type == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) {
    path = InTaskFolder(id, "savdata.dat");
    const orustring icon = TextOf(param.icon_path).empty() ? "" : InTaskFolder(id, "icon.dat");
    if (result == 0) result = OruFileUT::copy(param.path, path.c_str());
    if (result == 0 && !icon.empty()) result = OruFileUT::copy(param.icon_path, icon.c_str());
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

}  // namespace

int32_t OruTaskFactory::RegisterSystemUpdate(const KroDrebDownloadVogParam& param,
                                             KroDrebTaskId& id) {
  if (param.sub_type != KRO_DREB_TASK_SUB_TYPE_SYSTEM_UPDATE ||
      !AreDownloadItems(param.items, param.item_count)) {
    return kBadArgument;
  }
  const OruDownloadItems items(param.items, param.item_count);
  uint64_t total = 0;
  for (const auto& item : items) {
    if (!TextOf(item.save_path).starts_with('/') || item.size > INT64_MAX - total)
      return kBadArgument;
    total += item.size;
  }
  return WithTaskManager([&](OruTaskManager& manager) {
    oruvector<orustring> made;
    const auto describe = [&](KroDrebTaskId, OruParamTransaction& values) {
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

int32_t OruTaskFactory::RegisterUpload(const OruUploadParam& param, KroDrebTaskId& id) {
  if (!IsUpload(param)) return kBadArgument;
  const auto describe = [&](KroDrebTaskId task, OruParamTransaction& values) {
    return DescribeUpload(param, task, values);
  };
  const int32_t result = WithTaskManager([&](OruTaskManager& manager) {
    return manager.AddTask(KRO_DREB_TASK_TYPE_UPLOAD, describe, id);
  });
  // The originals are deleted last. A registration that fails deletes the task's folder, and the
  // only copy of the save data must not be in it.
  if (result == 0 && param.move_files && param.sub_type == KRO_DREB_TASK_SUB_TYPE_SAVE_DATA) {
    OruFileUT::DeleteFile(param.path);
    if (!TextOf(param.icon_path).empty()) OruFileUT::DeleteFile(param.icon_path);
  }
  return result;
}

}  // namespace oru
