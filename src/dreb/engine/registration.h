// Makes new tasks, which wait for an executor. "/user" is writable. Results: kBadArgument,
// kNotInitialized, kNoFreeSpace, and those of files. After a failure there is no task, and `id` is
// as it was.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/task_types/records.h"

namespace oru {

struct OruPackageParam {
  KroDrebTaskSubType sub_type;  // a game, an add-on, or automatic
  int32_t user_id = 0;
  std::string_view content_id;
  // Of the manifest, or a file's path. If it is empty, the commerce service is asked for it, for
  // the title and for the icon.
  std::string_view url = {};
  std::string_view title = {};
  std::string_view icon = {};
  std::string_view scenario = {};
  bool sequential_only = false;
};

struct OruUploadParam {
  KroDrebTaskSubType sub_type;  // one of the two kinds of media, save data, or a crash report
  KroDrebUploadService service = KRO_DREB_UPLOAD_SERVICE_NONE;  // for media
  int32_t user_id = 0;
  const char* path = nullptr;
  uint64_t size = 0;                 // 0: that of the file
  const char* param_file = nullptr;  // copied into the task's folder
  const char* mime_type = nullptr;   // may be null, as the icon
  const char* icon_path = nullptr;   // for save data
  bool move_files = false;  // save data and its icon go into the task's folder, and not copies
};

class OruTaskFactory {
 public:
  // Each item's temporary file is made at its full length.
  static int32_t RegisterSystemUpdate(const KroDrebDownloadVogParam& param, KroDrebTaskId& id);
  // The total length of these two is 0 at first: each package adds its own when its header is read.
  static int32_t RegisterPatch(const KroDrebDownloadPatchParam& param, KroDrebTaskId& id);
  static int32_t RegisterPackage(const OruPackageParam& param, KroDrebTaskId& id);
  static int32_t RegisterUpload(const OruUploadParam& param, KroDrebTaskId& id);
  // Of the game on the inserted disc. It ends with kNotSupported when it comes to set the package's
  // blocks aside.
  static int32_t RegisterDiscCopy(std::string_view title_id, KroDrebTaskId& id);
};

}  // namespace oru
