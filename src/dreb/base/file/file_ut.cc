#include "dreb/base/file/file_ut.h"

#include <sys/statvfs.h>

#include <algorithm>
#include <cinttypes>
#include <cstdio>
#include <cstring>

#include "base/descriptor.h"
#include "common_lib/qam/file/dir.h"
#include "common_lib/qam/file/local_file.h"
#include "dreb/base/buffer.h"
#include "dreb/base/clock.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/file/file_ex.h"
#include "dreb/base/file/task_path.h"
#include "platform/errors.h"
#include "platform/file.h"
#include "platform/log.h"
#include "system/kernel/error.h"
#include "system/kernel/file.h"

namespace oru {
namespace {

constexpr uint32_t kLogModule = 0x1007;
// The numbers that the log shows for each place.
enum LogSite {
  kMakeParent = 565,
  kMakeFolder = 572,
  kOpenNewFile = 602,
  kCloseNewFile = 608,
  kUnlink = 624,
  kStat = 639,
  kRename = 660,
};

constexpr uint64_t kReservedBytes = 1'000'000'000;

int32_t Logged(LogSite site, int32_t kernel_result) {
  if (kernel_result >= 0) return 0;
  platform::Log("[DREB] ERROR [%04X][%d]%x\n", kLogModule, site, kernel_result);
  return kFailed;
}

// Creates a folder unless it exists. Another thread may create the same folder at this moment, so a
// failure matters only if there is no folder afterwards.
int32_t EnsureFolder(LogSite site, const char* path) {
  if (qam::Dir::Create(path, 0777) == 0 || qam::Dir::IsDirectory(path)) return 0;
  platform::Log("[DREB] ERROR [%04X][%d]%s\n", kLogModule, site, path);
  return kFailed;
}

// Doesn't follow links: a link has a type of its own.
bool HasType(const char* path, mode_t type) {
  struct stat status;
  return platform::LinkStat(path, &status) == 0 && (status.st_mode & S_IFMT) == type;
}

bool IsSameFile(const struct stat& file, const char* path) {
  struct stat other;
  return platform::Stat(path, &other) == 0 && other.st_dev == file.st_dev &&
         other.st_ino == file.st_ino;
}

int32_t CarryFiles(const char* from, const char* to, bool target_may_exist,
                   int32_t (*carry)(const char* from, const char* to)) {
  if (!OruFileUT::IsDirectoryExists(from)) return kroKernelError(platform::kNotDirectory);
  if (!target_may_exist || !OruFileUT::IsDirectoryExists(to)) {
    if (const int32_t error = OruFileUT::createDir(to, 0770, true); error < 0) return error;
  }
  qam::Dir folder;
  int32_t result = folder.Open(from);
  for (qam::DirEnt entry; result == 0 && folder.Read(&entry) == 0;) {
    const auto in = [&](const char* path) {
      return OruUT::formatString("%s/%s", path, entry.name.c_str());
    };
    const orustring source = in(from);
    if (HasType(source.c_str(), S_IFREG)) result = carry(source.c_str(), in(to).c_str());
  }
  return result;
}

}  // namespace

int32_t OruFileUT::copy(const char* from, const char* to, bool) {
  if (from == nullptr || to == nullptr) return kBadArgument;
  struct stat status;
  if (platform::Stat(from, &status) < 0 || !S_ISREG(status.st_mode)) return -1;
  if (IsSameFile(status, to)) return kBadArgument;  // creating the target would empty the source
  OruFileEx source;
  OruFileEx target;
  if (source.Open(from, platform::kReadOnlyFile) < 0 || target.Create(to) < 0) return -1;
  int32_t result = target.CopyFrom(source, status.st_size);
  if (result == 0) result = target.Sync();
  if (result == 0) result = target.Close();
  if (result == 0) return 0;
  kroKernelUnlink(to);
  return result == kNoMemory ? kNoMemory : -1;
}

int32_t OruFileUT::rename(const char* from, const char* to) {
  return qam::LocalFile::RenameFile(from, to);
}

int32_t OruFileUT::Move(const char* from, const char* to) {
  if (from == nullptr || to == nullptr) return kBadArgument;
  return Logged(kRename, kroKernelRename(from, to));
}

int32_t OruFileUT::truncate(const char* path, uint64_t size) {
  if (!qam::Dir::IsExist(path) &&
      OruFileEx().Open(path, platform::kReadWrite | platform::kCreate) < 0) {
    return -1;
  }
  return kroKernelTruncate(path, size);
}

int32_t OruFileUT::truncate2(const char* path, uint64_t size) {
  OruFileEx file;
  OruBuffer zeros;
  int32_t result = truncate(path, size);
  if (result == 0) result = file.Create(path);
  if (result == 0) result = zeros.resize(1 << 20);
  std::ranges::fill(zeros, 0);
  OruTimer timer;
  timer.start();
  for (uint64_t done = 0; result == 0 && done < size; done += zeros.size()) {
    result = file.WriteAllAt(zeros.data(), std::min<uint64_t>(size - done, zeros.size()), done);
  }
  if (result == 0) result = file.Close();
  if (result < 0) return result;
  platform::Log("@@@@@@@@@@@@@ size = %" PRIu64 ", %" PRId64 " sec\n", size, timer.getElapsedSec());
  return 0;
}

int32_t OruFileUT::CreateFile(const char* path) {
  if (path == nullptr) return kBadArgument;
  OruFileEx file;
  const int32_t result =
      Logged(kOpenNewFile,
             file.Open(path, platform::kWriteOnly | platform::kCreate | platform::kExclusive));
  return result < 0 ? result : Logged(kCloseNewFile, file.Close());
}

int32_t OruFileUT::DeleteFile(const char* path) {
  return path == nullptr ? kBadArgument : Logged(kUnlink, kroKernelUnlink(path));
}

int32_t OruFileUT::removeDir(const char* path) {
  if (path == nullptr) return kBadArgument;
  if (!HasType(path, S_IFDIR)) return DeleteFile(path);
  if (qam::Dir::RemoveRecursive(path) == 0) return 0;
  return Logged(kUnlink, kroKernelRmdir(path));  // its error shows why the folder still exists
}

int32_t OruFileUT::createDir(const char* path, uint32_t mode, bool with_parents) {
  if (path == nullptr || *path == '\0') return kBadArgument;
  return with_parents ? qam::Dir::CreateRecursive(path, mode) : qam::Dir::Create(path, mode);
}

int32_t OruFileUT::CreateDirectory(const char* path) {
  if (path == nullptr || *path != '/') return kBadArgument;
  if (IsDirectoryExists(path)) return 0;
  for (const char* end = strchr(path + 1, '/'); end != nullptr; end = strchr(end + 1, '/')) {
    if (EnsureFolder(kMakeParent, orustring(path, end).c_str()) < 0) return kFailed;
  }
  return EnsureFolder(kMakeFolder, path);
}

int32_t OruFileUT::SyncDirectory(const char* path) {
  OruFileEx folder;
  const int32_t result = folder.Open(path, platform::kDirectory);
  return result < 0 ? result : folder.Sync();
}

int32_t OruFileUT::copyFiles(const char* from, const char* to, bool target_may_exist) {
  return CarryFiles(from, to, target_may_exist,
                    [](const char* file, const char* target) { return copy(file, target); });
}

int32_t OruFileUT::moveFiles(const char* from, const char* to, bool target_may_exist) {
  const int32_t result = CarryFiles(from, to, target_may_exist, kroKernelRename);
  return result < 0 ? result : qam::Dir::Remove(from);
}

bool OruFileUT::IsDirectoryExists(const char* path) {
  return path != nullptr && qam::Dir::IsDirectory(path);
}

bool OruFileUT::IsFileExists(const char* path) {
  return path != nullptr && qam::LocalFile::IsFile(path);
}

bool OruFileUT::IsFileGone(const char* path) {
  struct stat status;
  const int32_t result = platform::Stat(path, &status);
  return result == 0 ? !S_ISREG(status.st_mode) : result == -platform::kNoEntry;
}

int32_t OruFileUT::GetFileLength(const char* path, uint64_t& size) {
  if (path == nullptr) return kBadArgument;
  struct stat status;
  if (kroKernelStat(path, &status) < 0) {
    platform::Log("[DREB] ERROR [%04X][%d]\n", kLogModule, kStat);
    return kFailed;
  }
  if (!S_ISREG(status.st_mode)) return kBadArgument;
  size = status.st_size;
  return 0;
}

int32_t OruFileUT::getAvailableFreeSpace(uint64_t& bytes) {
  const int32_t opened = kroKernelOpen(kEngineFolder, platform::kDirectory, 0);
  if (opened < 0) return opened;
  const base::Descriptor folder(opened);
  struct statvfs space;
  const int32_t result = kernel::ResultOf(platform::ResultOf(fstatvfs(folder.get(), &space)));
  if (result < 0) return result;
  bytes = std::max(uint64_t{space.f_frsize} * space.f_bavail, kReservedBytes) - kReservedBytes;
  return 0;
}

int32_t OruFileUT::CheckUserFreeSpace() {
  uint64_t bytes = 0;
  if (const int32_t error = getAvailableFreeSpace(bytes); error < 0) return error;
  return bytes > 0 ? 0 : kNoFreeSpace;
}

}  // namespace oru
