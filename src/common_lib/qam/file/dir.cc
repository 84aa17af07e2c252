#include "common_lib/qam/file/dir.h"

#include <fcntl.h>
#include <sys/stat.h>

#include <cstring>
#include <utility>

#include "base/descriptor.h"
#include "platform/file.h"

namespace qam {
namespace {

// Returns the type of an entry. Some file systems don't report it with the name, so it has to be
// looked up.
unsigned char HostType(int folder, const dirent& entry) {
  struct stat status;
  if (entry.d_type != DT_UNKNOWN) return entry.d_type;
  if (fstatat(folder, entry.d_name, &status, AT_SYMLINK_NOFOLLOW) != 0) return DT_UNKNOWN;
  return IFTODT(status.st_mode);
}

int32_t TypeOf(unsigned char host_type) {
  switch (host_type) {
    case DT_DIR:
      return DirEnt::kDirectory;
    case DT_REG:
    case DT_LNK:
      return DirEnt::kFileOrLink;
    case DT_CHR:
      return DirEnt::kCharacterDevice;
    default:
      return DirEnt::kOther;
  }
}

}  // namespace

DirStream ToDirStream(int32_t folder) {
  base::Descriptor owner(folder);
  DirStream stream(fdopendir(owner.get()));
  if (stream != nullptr) owner.Release();
  return stream;
}

int32_t Dir::Open(const char* path) {
  DirStream stream =
      ToDirStream(platform::Open(path, platform::kReadOnlyFile | platform::kDirectory, 0));
  if (stream == nullptr) return kDirErrorNotOpened;
  stream_ = std::move(stream);
  return 0;
}

int32_t Dir::Read(DirEnt* entry) {
  if (entry == nullptr || stream_ == nullptr) return kDirErrorNotOpened;
  const dirent* const next = readdir(stream_.get());
  if (next == nullptr) return kDirErrorNoEntry;
  entry->type = TypeOf(HostType(dirfd(stream_.get()), *next));
  entry->name = next->d_name;
  return 0;
}

int32_t Dir::Create(const char* path, uint32_t mode) {
  return PlainResult(platform::MakeDirectory(path, mode));
}

int32_t Dir::CreateRecursive(const char* path, uint32_t mode) {
  if (path == nullptr || *path == '\0') return -1;
  for (const char* end = strchr(path + 1, '/'); end != nullptr; end = strchr(end + 1, '/')) {
    platform::MakeDirectory(std::string(path, end).c_str(), mode);  // most exist already
  }
  return Create(path, mode);
}

bool Dir::IsExist(const char* path) {
  struct stat status;
  return platform::Stat(path, &status) == 0;
}

bool Dir::IsDirectory(const char* path) {
  struct stat status;
  return platform::Stat(path, &status) == 0 && S_ISDIR(status.st_mode);
}

int32_t Dir::Remove(const char* path) {
  if (path == nullptr) return kDirErrorNotOpened;
  struct stat status;
  if (platform::LinkStat(path, &status) < 0) return 0;
  return PlainResult(platform::Remove(path));
}

}  // namespace qam
