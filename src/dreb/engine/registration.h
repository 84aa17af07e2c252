// Registers system updates and uploads. package_registration.h registers packages. The core process
// registers nothing.
//
// A new task waits for an executor. "/user" must be writable. The errors are kBadArgument,
// kNotInitialized, kNoFreeSpace and those of files. After a failure there is no task, and `id` is
// unchanged.
#pragma once

#include <cstdint>

#include "dreb/task_types/records.h"

namespace oru {

struct OruUploadParam {
  KroDrebTaskSubType sub_type;  // one of the two kinds of media, save data, or a crash report
  KroDrebUploadService service = KRO_DREB_UPLOAD_SERVICE_NONE;  // for media
  int32_t user_id = 0;
  const char* path = nullptr;
  uint64_t size = 0;                 // 0 means the file's own size
  const char* param_file = nullptr;  // copied into the task's folder
  const char* mime_type = nullptr;   // may be null
  const char* icon_path = nullptr;   // for save data; may be null
  // Save data and their icon are copied into the task's folder. If this is true, the original files
  // are deleted afterwards.
  bool move_files = false;
};

class OruTaskFactory {
 public:
  // Also creates a temporary file for each item, with the item's full length.
  static int32_t RegisterSystemUpdate(const KroDrebDownloadVogParam& param, KroDrebTaskId& id);
  static int32_t RegisterUpload(const OruUploadParam& param, KroDrebTaskId& id);
};

}  // namespace oru
