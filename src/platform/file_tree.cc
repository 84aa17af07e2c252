#include "platform/file_tree.h"

#include <dirent.h>
#include <fcntl.h>
#include <linux/openat2.h>
#include <string.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <memory>
#include <string_view>

#include "base/mutex.h"
#include "platform/device.h"
#include "platform/errors.h"
#include "platform/file.h"
#include "platform/try_again.h"

namespace platform {
namespace {

constexpr char kDescriptors[] = "/proc/self/fd";

// Reads the next name of `path` and returns the rest of it. Keeps `seen` the shortest form of all
// names so far: after "/./user//" that is "/user", and at the top it is empty.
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

// Returns the path that an open file has on the host, or had before it was unlinked, with a slash
// at the end.
std::string HostPathOf(const std::filesystem::path& descriptor) {
  std::error_code closed_meanwhile;
  return std::filesystem::read_symlink(kDescriptors / descriptor, closed_meanwhile).string() + "/";
}

// Returns whether this process has a file open in a folder of the host.
bool HasOpenFile(int folder) {
  const std::string own = std::to_string(folder);
  const std::string top = HostPathOf(own);
  // The standard library's iterator would end the process when there is no memory.
  const std::unique_ptr<DIR, int (*)(DIR*)> descriptors(opendir(kDescriptors), closedir);
  if (descriptors == nullptr) return true;
  while (const dirent* const each = readdir(descriptors.get())) {
    if (each->d_name != own && HostPathOf(each->d_name).starts_with(top)) return true;
  }
  return false;
}

// Opens the device's root folder or a partition. If that fails at the start, the process finds no
// settings, and is of no use until it is started again. A call that fails is therefore repeated.
int32_t OpenRepeatedly(const auto& call) {
  return TryAgain(call, [](int32_t result) { return result < 0; });
}

// Returns 0 if there is something at `path`, and otherwise the error.
int32_t Probe(int folder, const char* path) {
  const int32_t result = OpenIn(folder, path, O_PATH | O_NOFOLLOW);
  const base::Descriptor owner(result);
  return std::min(result, 0);
}

// Returns the error for a change in a partition that is mounted read-only: the one that a writable
// partition would return too, or else -kReadOnly.
int32_t RefuseChange(const Place& place, Intent intent) {
  int32_t error = Probe(place.folder, place.path);
  if (error == 0 && intent == Intent::kCreateNew) return -kExists;
  if (error == -kNoEntry && intent != Intent::kChange) {
    error = Probe(place.folder, place.Parent().c_str());
  }
  return error < 0 ? error : -kReadOnly;
}

}  // namespace

const char* Place::Name() const {
  const std::string_view whole = path;
  // Without a slash rfind returns npos, and npos + 1 is 0.
  return path + (whole.rfind('/', whole.find_last_not_of('/')) + 1);
}

std::string Place::Parent() const { return Name() == path ? "." : std::string(path, Name()); }

int32_t OpenIn(int folder, const char* path, int linux_flags, mode_t mode) {
  open_how how = {};
  how.flags = static_cast<uint64_t>(linux_flags | O_CLOEXEC);
  how.mode = (linux_flags & O_CREAT) != 0 ? mode & 07777 : 0;
  how.resolve = RESOLVE_IN_ROOT;
  // Linux gives up on a path with ".." if any file at all is renamed meanwhile.
  for (int tries_left = 100;; --tries_left) {
    const int file = static_cast<int>(syscall(SYS_openat2, folder, path, &how, sizeof how));
    const int32_t result = ResultOf(file);
    if (result != -kWouldBlock || tries_left == 0) return result;
  }
}

FileTree& FileTree::Get() {
  static base::NoDestructor<FileTree> tree;
  return *tree;
}

FileTree::FileTree()
    : root_(OpenRepeatedly([] {
        return open((DeviceFolder() + "/root").c_str(), O_PATH | O_DIRECTORY | O_CLOEXEC);
      })) {
  const base::Lock hold(lock);
  Mount("/user", "/dev/da0x13.crypt", kMountReadOnly);
  Mount("/ryx_user", "/dev/da0x14.crypt", 0);
}

int32_t FileTree::Find(const char* path, Intent intent, Place* place) const {
  if (path == nullptr) return -kBadAddress;
  if (*path == '\0') return -kNoEntry;
  *place = {root_.get(), path + strspn(path, "/")};
  bool read_only = false;
  std::string seen;
  for (const char* rest = path; *rest != '\0';) {
    rest = ReadName(rest, &seen);
    const auto found = partitions_.find(seen);
    if (found == partitions_.end()) continue;
    const Partition& partition = found->second;
    if (!partition.folder) return -kNoEntry;
    read_only = partition.read_only;
    *place = {partition.folder.get(), rest};
    break;
  }
  if (*place->path == '\0') place->path = ".";
  return read_only && intent != Intent::kLook ? RefuseChange(*place, intent) : 0;
}

bool FileTree::IsReadOnly(int descriptor) const {
  const std::string file = HostPathOf(std::to_string(descriptor));
  return std::ranges::any_of(partitions_, [&](const auto& mounted) {
    const Partition& partition = mounted.second;
    return partition.read_only &&
           file.starts_with(HostPathOf(std::to_string(partition.folder.get())));
  });
}

int32_t FileTree::Mount(const char* path, const char* device, int32_t flags) {
  if (path == nullptr || device == nullptr) return -kBadAddress;
  if ((flags & ~kMountReadOnly) != 0) return -kNotSupported;
  const std::string mount_point = ShortestForm(path);
  if (mount_point.empty()) return -kBusy;  // nothing can be mounted in place of the root

  const int32_t folder =
      OpenRepeatedly([&] { return OpenIn(root_.get(), device, O_PATH | O_DIRECTORY); });
  if (folder < 0) return folder;
  Partition partition = {base::Descriptor(folder), flags == kMountReadOnly};
  Partition& place = partitions_[mount_point];
  if (place.folder) return -kBusy;
  place = std::move(partition);
  return 0;
}

int32_t FileTree::Unmount(const char* path) {
  if (path == nullptr) return -kBadAddress;
  const auto found = partitions_.find(ShortestForm(path));
  if (found == partitions_.end() || !found->second.folder) return -kInvalid;
  if (HasOpenFile(found->second.folder.get())) return -kBusy;
  found->second = {};
  return 0;
}

}  // namespace platform
