// What the engine does to whole files and folders.
//
// Results are 0 or negative: kBadArgument for a null path; kFailed with a line in the log where
// "logs" stands; otherwise the framework's -1 or the kernel layer's code.
#pragma once

#include <cstdint>

namespace oru {

class OruFileUT {
 public:
  // Replaces the target, and leaves none after a failure on the way. The flag means nothing.
  static int32_t copy(const char* from, const char* to, bool = false);
  static int32_t rename(const char* from, const char* to);
  static int32_t Move(const char* from, const char* to);  // logs

  // Both make a file that is missing. The first only sets the length; the second writes that many
  // zeros, and prints how long it took.
  static int32_t truncate(const char* path, uint64_t size);
  static int32_t truncate2(const char* path, uint64_t size);

  static int32_t CreateFile(const char* path);  // an empty one that is not there yet; logs
  static int32_t DeleteFile(const char* path);  // logs
  static int32_t remove(const char* path) { return DeleteFile(path); }

  // A tree, or as DeleteFile. A link is removed itself, never what it leads to.
  static int32_t removeDir(const char* path);
  static int32_t removeDirUfs(const char* path) { return removeDir(path); }
  static int32_t removeDirExfat(const char* path) { return removeDir(path); }

  // Fails for a folder that is there.
  static int32_t createDir(const char* path, uint32_t mode, bool with_parents);
  // An absolute path with its parents, unless it is there; logs.
  static int32_t CreateDirectory(const char* path);
  // Forces a folder's entries to the disk: files that were made, renamed or removed in it.
  static int32_t SyncDirectory(const char* path);

  // The regular files of a folder, into a new folder. Moving also removes `from`, which fails when
  // anything else is in it.
  static int32_t copyFiles(const char* from, const char* to, bool target_may_exist);
  static int32_t moveFiles(const char* from, const char* to, bool target_may_exist);

  static bool IsDirectoryExists(const char* path);
  static bool IsFileExists(const char* path);
  // kBadArgument for what is no regular file; logs.
  static int32_t GetFileLength(const char* path, uint64_t& size);

  // Of the engine's partition, less a reserve of 1,000,000,000 bytes.
  static int32_t getAvailableFreeSpace(uint64_t& bytes);
  // kNoFreeSpace when that is 0.
  static int32_t CheckUserFreeSpace();
};

}  // namespace oru
