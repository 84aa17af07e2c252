// The paths of the files of tasks and titles. The functions with a result code return 0, or
// kBadArgument, in which case `out` is unchanged. `out` may be one of the other arguments.
#pragma once

#include <cstdint>
#include <string_view>

#include "dreb/base/heap.h"

namespace oru {

class OruTaskPathUtil {
 public:
  using Text = std::string_view;

  static const char* GetAppPkgFileName() { return "app.pkg"; }
  static const char* GetGameAcPkgFileName() { return "ac.pkg"; }
  static const char* GetGamePatchPkgFileName() { return "patch.pkg"; }
  static const char* GetFennoxBdCopyBitmapFileName() { return "bdcopy.fbm"; }

  // Joins a folder and a name with one "/" between them. Neither may be empty.
  static int32_t CombinePath(Text directory, Text name, orustring& out);
  // Makes the path of `name` in the task's folder.
  static int32_t GetFullPath(int32_t task_id, Text name, orustring& out);

  static int32_t GetAppDirectoryName(Text title_id, orustring& out) {
    return CombinePath("/user/app", title_id, out);
  }
  static int32_t GetPatchDirectoryName(Text title_id, orustring& out) {
    return CombinePath("/user/patch", title_id, out);
  }
  static int32_t GetPreInstalledAppDirectoryName(Text title_id, orustring& out) {
    return CombinePath("/preinst2/app", title_id, out);
  }
  static int32_t GetAppDirectoryNameOnDisc(Text title_id, orustring& out) {
    return CombinePath("/mnt/disc/app", title_id, out);
  }
  static int32_t GetFennoxDirectoryName(Text title_id, orustring& out) {
    return CombinePath("/system_data/fennox", title_id, out);
  }
  // Makes the path of a title's installed package. Returns kBadArgument unless the title id has
  // nine characters.
  static int32_t GetInstalledAppPkgFilePathName(Text title_id, orustring& out);

  // Makes the path of a file with the same name in another folder.
  static int32_t ChangeDirectoryName(Text path, Text directory, orustring& out);
  // Makes the path of a package's bitmap (dreb/fennox/bitmap.h), which is next to the package.
  static int32_t ChangeExtensionForFennoxBitmap(Text path, orustring& out);
  // Appends ".backup".
  static int32_t GetBackupPath(Text path, orustring& out);
  // Stores a file's extension in `out`, including the dot. If there is none, `out` becomes empty.
  static int32_t GetExtension(Text path, orustring& out);
};

}  // namespace oru
