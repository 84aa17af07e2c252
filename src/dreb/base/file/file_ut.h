// Functions for whole files and folders.
//
// Results are 0 or negative: kBadArgument for a null path, otherwise the framework's -1 or the
// kernel layer's code. If a comment says "Logs a failure", the function writes its error into the
// log and returns kFailed.
#pragma once

#include <cstdint>

namespace oru {

// Only tests call Move and the functions after it.
class OruFileUT {
 public:
  // Copies a file, and forces the copy to the disk, but not its name (SyncDirectory). An older file
  // at `to` is replaced. After a failure, no partial copy remains. The flag has no meaning.
  static int32_t copy(const char* from, const char* to, bool = false);
  // An older file at `to` is replaced.
  static int32_t rename(const char* from, const char* to);
  // Sets the file's length. A missing file is created.
  static int32_t truncate(const char* path, uint64_t size);
  // Logs a failure.
  static int32_t DeleteFile(const char* path);
  // Removes a folder with everything in it, or a file. If `path` is a link, only the link is
  // removed. Logs a failure.
  static int32_t removeDir(const char* path);

  // Fails if the folder exists.
  static int32_t createDir(const char* path, uint32_t mode, bool with_parents);
  // Creates a folder and its parents, unless they exist. `path` must be absolute. Logs a failure.
  static int32_t CreateDirectory(const char* path);
  // Forces a folder's entries to the disk: the names that were added, changed or removed in it.
  static int32_t SyncDirectory(const char* path);

  // Returns false for a null path.
  static bool IsDirectoryExists(const char* path);
  // Returns false for a null path.
  static bool IsFileExists(const char* path);
  // Returns true if there is no regular file at `path`, and false if there is one or if a disk
  // error hides the answer. The partition must be mounted.
  static bool IsFileGone(const char* path);
  // Returns kBadArgument if `path` isn't a regular file. Logs any other failure.
  static int32_t GetFileLength(const char* path, uint64_t& size);

  // Reads the free space of the engine's partition in bytes, minus a reserve of 1,000,000,000
  // bytes.
  static int32_t getAvailableFreeSpace(uint64_t& bytes);
  // Returns kNoFreeSpace if getAvailableFreeSpace finds no free space.
  static int32_t CheckUserFreeSpace();

  // Renames a file. An older file at `to` is replaced. Logs a failure.
  static int32_t Move(const char* from, const char* to);
  // Replaces the file's content with `size` zero bytes, and logs how long that took.
  static int32_t truncate2(const char* path, uint64_t size);
  // Creates an empty file, and fails if the file exists. Logs a failure.
  static int32_t CreateFile(const char* path);
  // Another name for DeleteFile.
  static int32_t remove(const char* path) { return DeleteFile(path); }
  // Another name for removeDir.
  static int32_t removeDirUfs(const char* path) { return removeDir(path); }
  // Another name for removeDir.
  static int32_t removeDirExfat(const char* path) { return removeDir(path); }
  // Creates the folder `to`, and copies the regular files of `from` into it. If `to` exists, the
  // call fails unless `target_may_exist`.
  static int32_t copyFiles(const char* from, const char* to, bool target_may_exist);
  // Creates the folder `to`, moves the regular files of `from` into it, and then removes `from`,
  // which fails if anything else is in it. If `to` exists, the call fails unless
  // `target_may_exist`.
  static int32_t moveFiles(const char* from, const char* to, bool target_may_exist);
};

}  // namespace oru
