#include "platform/file.h"

#include <fcntl.h>
#include <linux/openat2.h>
#include <stdio.h>
#include <string.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <map>
#include <string>
#include <string_view>

#include "base/descriptor.h"
#include "base/mutex.h"
#include "base/shared_mutex.h"
#include "platform/device.h"
#include "platform/errors.h"

namespace platform {
namespace {

// Opens a path in a folder of the host. "/", ".." and links lead no higher than that folder.
int32_t OpenIn(int folder, const char* path, int linux_flags, mode_t mode = 0) {
  open_how how = {};
  how.flags = static_cast<uint64_t>(linux_flags | O_CLOEXEC);
  how.mode = (linux_flags & O_CREAT) != 0 ? mode & 07777 : 0;
  how.resolve = RESOLVE_IN_ROOT;
  // The host gives up on ".." when anything at all is renamed meanwhile.
  for (int tries_left = 100;; --tries_left) {
    const int file = static_cast<int>(syscall(SYS_openat2, folder, path, &how, sizeof how));
    const int32_t result = ResultOf(file);
    if (result != -kWouldBlock || tries_left == 0) return result;
  }
}

// Reads the next name of `path` and returns the rest. `seen` is the way so far in its shortest
// form: "/user" after "/./user//", nothing at the top.
const char* ReadName(const char* path, std::string* seen) {
  const std::string_view name(path, strcspn(path, "/"));
  if (name == "..") {
    seen->resize(seen->empty() ? 0 : seen->rfind('/'));
  } else if (!name.empty() && name != ".") {
    seen->append("/").append(name);
  }
  path += name.size();
  return path + strspn(path, "/");
}

std::string ShortestForm(const char* path) {
  std::string seen;
  while (*path != '\0') path = ReadName(path, &seen);
  return seen;
}

// Whether this process has a file open in a folder of the host. The host tells where each open file
// lies, or lay before it was unlinked.
bool HasOpenFile(int folder) {
  namespace fs = std::filesystem;
  const fs::path descriptors = "/proc/self/fd";
  const fs::path own = descriptors / std::to_string(folder);
  std::error_code error;
  const std::string top = fs::read_symlink(own, error).string() + "/";
  for (fs::directory_iterator each(descriptors, error), end; !error && each != end;
       each.increment(error)) {
    std::error_code closed_meanwhile;
    const std::string file = fs::read_symlink(each->path(), closed_meanwhile).string() + "/";
    if (file.starts_with(top) && each->path() != own) return true;
  }
  return static_cast<bool>(error);
}

enum Intent { kLook, kChange };

// Where a path leads.
struct Place {
  int folder;        // of the host
  const char* path;  // in that folder; neither empty nor with a slash at its beginning
};

// All that has a path. A call holds the lock to its end, so nothing is unmounted under it.
class Tree {
 public:
  static Tree& Get() {
    static auto* const tree = new Tree;  // stays: threads still use it while the process ends
    return *tree;
  }

  // -kReadOnly for a change where nothing may be changed.
  int32_t Find(const char* path, Intent intent, Place* place) const REQUIRES_SHARED(lock);
  int32_t Mount(const char* path, const char* device, int32_t flags) REQUIRES(lock);
  int32_t Unmount(const char* path) REQUIRES(lock);

  base::SharedMutex lock;

 private:
  struct Partition {
    base::Descriptor folder;
    bool read_only = false;
  };

  Tree() : root_(open((DeviceFolder() + "/root").c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC)) {
    const base::Lock hold(lock);
    Mount("/user", "/dev/da0x13.crypt", kMountReadOnly);
    Mount("/ryx_user", "/dev/da0x14.crypt", 0);
  }

  const base::Descriptor root_;
  // By the shortest form of their paths. A path stays here when its partition is gone: nothing
  // exists there then, whatever the root has in its place.
  std::map<std::string, Partition, std::less<>> partitions_ GUARDED_BY(lock);
};

int32_t Tree::Find(const char* path, Intent intent, Place* place) const {
  if (path == nullptr) return -kBadAddress;
  if (*path == '\0') return -kNoEntry;
  *place = {root_.get(), path + strspn(path, "/")};
  std::string seen;
  for (const char* rest = path; *rest != '\0';) {
    rest = ReadName(rest, &seen);
    const auto found = partitions_.find(seen);
    if (found == partitions_.end()) continue;
    const Partition& partition = found->second;
    if (!partition.folder) return -kNoEntry;
    if (partition.read_only && intent == kChange) return -kReadOnly;
    *place = {partition.folder.get(), rest};
    break;
  }
  if (*place->path == '\0') place->path = ".";
  return 0;
}

int32_t Tree::Mount(const char* path, const char* device, int32_t flags) {
  if (path == nullptr || device == nullptr) return -kBadAddress;
  if ((flags & ~kMountReadOnly) != 0) return -kNotSupported;
  const std::string mount_point = ShortestForm(path);
  if (mount_point.empty()) return -kBusy;  // the root is there

  const int32_t folder = OpenIn(root_.get(), device, O_PATH | O_DIRECTORY);
  if (folder < 0) return folder;
  Partition partition = {base::Descriptor(folder), flags == kMountReadOnly};
  Partition& place = partitions_[mount_point];
  if (place.folder) return -kBusy;
  place = std::move(partition);
  return 0;
}

int32_t Tree::Unmount(const char* path) {
  if (path == nullptr) return -kBadAddress;
  const auto found = partitions_.find(ShortestForm(path));
  if (found == partitions_.end() || !found->second.folder) return -kInvalid;
  if (HasOpenFile(found->second.folder.get())) return -kBusy;
  found->second = {};
  return 0;
}

// Gives `call` a descriptor of the file at `path`.
template <typename Call>
int32_t WithFile(const char* path, Intent intent, int linux_flags, Call call) {
  Tree& tree = Tree::Get();
  const base::SharedLock hold(tree.lock);
  Place place;
  if (const int32_t error = tree.Find(path, intent, &place); error < 0) return error;
  const int32_t file = OpenIn(place.folder, place.path, linux_flags);
  if (file < 0) return file;
  const base::Descriptor owner(file);
  return ResultOf(call(file));
}

// The last name of a path that will be changed, in its open folder. A link of that name stands for
// itself.
struct Entry {
  int32_t Open(const Tree& tree, const char* path) REQUIRES_SHARED(tree.lock) {
    if (const int32_t error = tree.Find(path, kChange, &place); error < 0) return error;
    const std::string_view whole = place.path;
    const size_t start = whole.rfind('/', whole.find_last_not_of('/')) + 1;  // 0 without a slash
    name = place.path + start;
    const std::string parent = start == 0 ? "." : std::string(whole.substr(0, start));
    const int32_t result = OpenIn(place.folder, parent.c_str(), O_PATH | O_DIRECTORY);
    folder = base::Descriptor(result);
    return std::min(result, 0);
  }

  Place place;
  base::Descriptor folder;
  const char* name;
};

// Gives `call` the folder and the last name of `path`.
template <typename Call>
int32_t ChangeEntry(const char* path, Call call) {
  Tree& tree = Tree::Get();
  const base::SharedLock hold(tree.lock);
  Entry entry;
  if (const int32_t error = entry.Open(tree, path); error < 0) return error;
  return ResultOf(call(entry.folder.get(), entry.name));
}

constexpr struct {
  int32_t flag;
  int linux_flag;
} kOpenFlags[] = {
    {kWriteOnly, O_WRONLY},    {kReadWrite, O_RDWR},      {kNonBlocking, O_NONBLOCK},
    {kAppend, O_APPEND},       {kSync, O_SYNC},           {kNoFollow, O_NOFOLLOW},
    {kCreate, O_CREAT},        {kTruncate, O_TRUNC},      {kExclusive, O_EXCL},
    {kDirectory, O_DIRECTORY}, {kCloseOnExec, O_CLOEXEC},
};

// -kInvalid for a flag that has no counterpart.
int32_t LinuxOpenFlags(int32_t flags) {
  int linux_flags = 0;
  for (const auto& each : kOpenFlags) {
    if ((flags & each.flag) == 0) continue;
    linux_flags |= each.linux_flag;
    flags &= ~each.flag;
  }
  return flags == 0 ? linux_flags : -kInvalid;
}

}  // namespace

int32_t Open(const char* path, int32_t flags, mode_t mode) {
  const int32_t linux_flags = LinuxOpenFlags(flags);
  if (linux_flags < 0) return linux_flags;
  const bool changes = (flags & (kWriteOnly | kReadWrite | kCreate | kTruncate)) != 0;

  Tree& tree = Tree::Get();
  const base::SharedLock hold(tree.lock);
  Place place;
  const int32_t error = tree.Find(path, changes ? kChange : kLook, &place);
  return error < 0 ? error : OpenIn(place.folder, place.path, linux_flags, mode);
}

int32_t Stat(const char* path, struct stat* status) {
  return WithFile(path, kLook, O_PATH, [=](int file) { return fstat(file, status); });
}

int32_t LinkStat(const char* path, struct stat* status) {
  return WithFile(path, kLook, O_PATH | O_NOFOLLOW, [=](int file) { return fstat(file, status); });
}

int32_t Truncate(const char* path, int64_t length) {
  return WithFile(path, kChange, O_WRONLY, [=](int file) { return ftruncate(file, length); });
}

int32_t ChangeMode(const char* path, mode_t mode) {
  return WithFile(path, kChange, O_PATH, [=](int file) {
    // fchmod refuses a descriptor that only names its file.
    return chmod(("/proc/self/fd/" + std::to_string(file)).c_str(), mode);
  });
}

int32_t Unlink(const char* path) {
  return ChangeEntry(path, [](int folder, const char* name) { return unlinkat(folder, name, 0); });
}

int32_t MakeDirectory(const char* path, mode_t mode) {
  return ChangeEntry(
      path, [=](int folder, const char* name) { return mkdirat(folder, name, mode & 07777); });
}

int32_t RemoveDirectory(const char* path) {
  return ChangeEntry(
      path, [](int folder, const char* name) { return unlinkat(folder, name, AT_REMOVEDIR); });
}

int32_t Rename(const char* from, const char* to) {
  Tree& tree = Tree::Get();
  const base::SharedLock hold(tree.lock);
  Entry source;
  Entry target;
  if (const int32_t error = source.Open(tree, from); error < 0) return error;
  if (const int32_t error = target.Open(tree, to); error < 0) return error;
  if (source.place.folder != target.place.folder) return -kOtherDevice;
  return ResultOf(renameat(source.folder.get(), source.name, target.folder.get(), target.name));
}

int32_t Mount(const char* path, const char* device, int32_t flags) {
  Tree& tree = Tree::Get();
  const base::Lock hold(tree.lock);
  return tree.Mount(path, device, flags);
}

int32_t Unmount(const char* path, int32_t flags) {
  if (flags != 0) return -kNotSupported;
  Tree& tree = Tree::Get();
  const base::Lock hold(tree.lock);
  return tree.Unmount(path);
}

}  // namespace platform
