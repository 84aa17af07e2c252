// Registers downloads of packages (games, add-ons and patches), and the copy of a game from its
// disc.
//
// No program calls this on this processor, whose file system can't reserve a package's blocks. A
// download therefore always ends with kNotSupported after the package's header has been read, and
// so does the registration of a disc copy.
//
// A new task waits for an executor. "/user" must be writable. The errors are kBadArgument,
// kNotInitialized, kNoFreeSpace, and those of files and of the commerce service. After a failure
// there is no task, and `id` is unchanged.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/task_types/records.h"

namespace oru {

struct OruPackageParam {
  KroDrebTaskSubType sub_type;  // a game, an add-on, or automatic
  int32_t user_id = 0;
  std::string_view content_id;
  // The URL of the package's manifest, or the path of a file. If it is empty, the commerce service
  // is asked for the URL, the title and the icon.
  std::string_view url = {};
  std::string_view title = {};
  std::string_view icon = {};
  std::string_view scenario = {};
  bool sequential_only = false;
};

class OruPackageFactory {
 public:
  // The task's total length is 0 at first. It grows when the header of a package is read.
  static int32_t RegisterPatch(const KroDrebDownloadPatchParam& param, KroDrebTaskId& id);
  // The task's total length is 0 at first. It grows when the package's header is read.
  static int32_t RegisterPackage(const OruPackageParam& param, KroDrebTaskId& id);
  // Registers the play-while-installing task of a game whose disc is in the drive. Returns kRefused
  // if the title already has such a task.
  static int32_t RegisterDiscCopy(std::string_view title_id, KroDrebTaskId& id);
};

}  // namespace oru
