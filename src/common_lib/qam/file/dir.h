// Lists the entries of a folder, and makes and removes folders. Paths are the device's
// (platform/file.h). The functions return 0 or a negative code (file_error.h).
#pragma once

#include <cstdint>
#include <string>

#include "common_lib/qam/file/dir_stream.h"
#include "common_lib/qam/file/file_error.h"

namespace qam {

// One entry of a folder.
struct DirEnt {
  enum Type : int32_t { kDirectory = 0, kFileOrLink = 1, kCharacterDevice = 2, kOther = 3 };

  int32_t type;  // a Type
  std::string name;
};

class Dir {
 public:
  // Opens a folder and closes the one that was open before. If the new one can't be opened, the old
  // one stays open.
  int32_t Open(const char* path);
  // Reads the next entry of the open folder. "." and ".." are entries too. Returns kDirErrorNoEntry
  // when there are no more.
  int32_t Read(DirEnt* entry);
  void Close() { stream_ = nullptr; }

  static int32_t Create(const char* path, uint32_t mode = 0700);
  // Makes a folder, and also the folders above it that don't exist yet. Returns -1 if the folder
  // exists already. If `path` ends with a slash, the function makes the folder but still returns
  // -1.
  static int32_t CreateRecursive(const char* path, uint32_t mode = 0700);

  static bool IsExist(const char* path);
  static bool IsDirectory(const char* path);

  // Removes a file, an empty folder or a symbolic link (not what the link leads to). Returns 0 if
  // there is nothing at `path`.
  static int32_t Remove(const char* path);
  // Removes a folder with everything in it, or anything that Remove can remove. Returns 0 if there
  // is nothing at `path`. Stops at the first entry that can't be removed. Needs a descriptor for
  // each level of folders.
  static int32_t RemoveRecursive(const char* path);

 private:
  DirStream stream_;
};

}  // namespace qam
