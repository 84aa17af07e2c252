// What the engine does to whole files and folders.
//
// Results are 0 or negative: kBadArgument for a null path, otherwise the framework's -1 or the
// kernel layer's code. A function that "logs a failure" writes a line into the log and returns
// kFailed.
#pragma once

#include <cstdint>

namespace oru {

// Only tests call the functions at the end, from Move on.
class OruFileUT {
 public:
  // Replaces a file at `to`. A copy that breaks off leaves no file there. The flag has no meaning.
  static int32_t copy(const char* from, const char* to, bool = false);
  // Replaces a file at `to`.
  static int32_t rename(const char* from, const char* to);
  // Sets the file's length. A missing file is made.
  static int32_t truncate(const char* path, uint64_t size);
  // Logs a failure.
  static int32_t DeleteFile(const char* path);
  // Removes a folder with all that is in it, or a file. Where a link lies, only the link is
  // removed. Logs a failure.
  static int32_t removeDir(const char* path);

  // Fails if the folder exists.
  static int32_t createDir(const char* path, uint32_t mode, bool with_parents);
  // Makes a folder and its parents, unless they exist. `path` is absolute. Logs a failure.
  static int32_t CreateDirectory(const char* path);
  // Forces a folder's entries to the disk: the names that were added, changed or removed in it.
  static int32_t SyncDirectory(const char* path);

  // A null path doesn't exist.
  static bool IsDirectoryExists(const char* path);
  // A null path doesn't exist.
  static bool IsFileExists(const char* path);
  // Returns kBadArgument if `path` is no regular file. Logs any other failure.
  static int32_t GetFileLength(const char* path, uint64_t& size);

  // Gives the free bytes of the engine's partition, less a reserve of 1,000,000,000 bytes.
  static int32_t getAvailableFreeSpace(uint64_t& bytes);
  // Returns kNoFreeSpace if getAvailableFreeSpace gives 0.
  static int32_t CheckUserFreeSpace();

  // Replaces a file at `to`. Logs a failure.
  static int32_t Move(const char* from, const char* to);
  // Fills the file with `size` zero bytes, in place of its old content, and logs how long that
  // took.
  static int32_t truncate2(const char* path, uint64_t size);
  // Makes an empty file, and fails if there is one. Logs a failure.
  static int32_t CreateFile(const char* path);
  // Another name of DeleteFile.
  static int32_t remove(const char* path) { return DeleteFile(path); }
  // Another name of removeDir.
  static int32_t removeDirUfs(const char* path) { return removeDir(path); }
  // Another name of removeDir.
  static int32_t removeDirExfat(const char* path) { return removeDir(path); }
  // Makes the folder `to` and copies the regular files of `from` into it. If there is such a
  // folder, the call fails unless `target_may_exist`.
  static int32_t copyFiles(const char* from, const char* to, bool target_may_exist);
  // Makes the folder `to`, moves the regular files of `from` into it, and then removes `from`,
  // which fails if anything else is in it. If `to` exists, the call fails unless
  // `target_may_exist`.
  static int32_t moveFiles(const char* from, const char* to, bool target_may_exist);
};

}  // namespace oru
