// Reads a folder of the device (platform/file.h), and makes and removes folders. Results are 0 or
// negative (file_error.h).
#pragma once

#include <cstdint>
#include <string>

#include "common_lib/qam/file/dir_stream.h"
#include "common_lib/qam/file/file_error.h"

namespace qam {

struct DirEnt {
  enum Type : int32_t { kDirectory = 0, kFileOrLink = 1, kCharacterDevice = 2, kOther = 3 };

  int32_t type;
  std::string name;
};

class Dir {
 public:
  // Closes what was open before, if it can open `path`.
  int32_t Open(const char* path);
  // The next entry, "." and ".." among them. kDirErrorNoEntry after the last one.
  int32_t Read(DirEnt* entry);
  void Close() { stream_ = nullptr; }

  static int32_t Create(const char* path, uint32_t mode = 0700);
  // Makes the missing folders on the way as well. -1 if the last one exists, which it also does
  // when `path` ends with a slash.
  static int32_t CreateRecursive(const char* path, uint32_t mode = 0700);

  static bool IsExist(const char* path);
  static bool IsDirectory(const char* path);

  // Both give 0 when there is nothing. A link is removed itself, never what it leads to.
  static int32_t Remove(const char* path);  // a file or an empty folder
  // With all that is in it. After a failure the rest stays. Each level of the tree takes a
  // descriptor while it is emptied.
  static int32_t RemoveRecursive(const char* path);

 private:
  DirStream stream_;
};

}  // namespace qam
