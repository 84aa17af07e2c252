#include "platform/file.h"

#include <fcntl.h>
#include <stdio.h>
#include <unistd.h>

#include <algorithm>
#include <new>
#include <string>

#include "base/descriptor.h"
#include "base/mutex.h"
#include "base/shared_mutex.h"
#include "platform/errors.h"
#include "platform/file_tree.h"

namespace platform {
namespace {

// Runs `call` while the file tree is locked, so nothing is mounted or unmounted meanwhile. Every
// function of file.h that takes a path goes through this.
template <typename Hold = base::SharedLock, typename Call>
int32_t InTree(Call call) NO_THREAD_SAFETY_ANALYSIS try {
  FileTree& tree = FileTree::Get();
  const Hold hold(tree.lock);
  return call(tree);
} catch (const std::bad_alloc&) {
  return -kNoMemory;
}

int32_t OpenAt(const FileTree& tree, const char* path, Intent intent, int linux_flags,
               mode_t mode = 0) REQUIRES_SHARED(tree.lock) {
  Place place;
  const int32_t error = tree.Find(path, intent, &place);
  return error < 0 ? error : OpenIn(place.folder, place.path, linux_flags, mode);
}

// Opens the file at `path` and calls `call` with its descriptor.
template <typename Call>
int32_t WithFile(const char* path, Intent intent, int linux_flags, Call call) {
  return InTree([&](const FileTree& tree) REQUIRES_SHARED(tree.lock) {
    const int32_t file = OpenAt(tree, path, intent, linux_flags);
    if (file < 0) return file;
    const base::Descriptor owner(file);
    return ResultOf(call(file));
  });
}

// The last name of a path and the folder that it is in, for a call that changes this entry of the
// folder. If the entry is a symbolic link, the link itself is changed and not the file that it
// leads to.
struct Entry {
  int32_t Open(const FileTree& tree, const char* path, Intent intent) REQUIRES_SHARED(tree.lock) {
    if (const int32_t error = tree.Find(path, intent, &place); error < 0) return error;
    name = place.Name();
    const int32_t result = OpenIn(place.folder, place.Parent().c_str(), O_PATH | O_DIRECTORY);
    folder = base::Descriptor(result);
    return std::min(result, 0);
  }

  Place place;
  base::Descriptor folder;
  const char* name;
};

// Calls `call` with the folder and the last name of `path`.
template <typename Call>
int32_t ChangeEntry(const char* path, Intent intent, Call call) {
  return InTree([&](const FileTree& tree) REQUIRES_SHARED(tree.lock) {
    Entry entry;
    if (const int32_t error = entry.Open(tree, path, intent); error < 0) return error;
    return ResultOf(call(entry.folder.get(), entry.name));
  });
}

constexpr int kToEmpty = O_DIRECTORY | O_NOFOLLOW;

constexpr struct {
  int32_t flag;
  int linux_flag;
} kOpenFlags[] = {
    {kWriteOnly, O_WRONLY},    {kReadWrite, O_RDWR},      {kNonBlocking, O_NONBLOCK},
    {kAppend, O_APPEND},       {kSync, O_SYNC},           {kNoFollow, O_NOFOLLOW},
    {kCreate, O_CREAT},        {kTruncate, O_TRUNC},      {kExclusive, O_EXCL},
    {kDirectory, O_DIRECTORY}, {kCloseOnExec, O_CLOEXEC},
};

// Returns Linux's open flags for the coprocessor's, or -kInvalid if Linux has no such flag.
int32_t LinuxOpenFlags(int32_t flags) {
  int linux_flags = 0;
  for (const auto& each : kOpenFlags) {
    if ((flags & each.flag) == 0) continue;
    linux_flags |= each.linux_flag;
    flags &= ~each.flag;
  }
  return flags == 0 ? linux_flags : -kInvalid;
}

int32_t OpenFlagsOf(int linux_flags) {
  int32_t flags = 0;
  for (const auto& each : kOpenFlags) {
    if ((linux_flags & each.linux_flag) == each.linux_flag) flags |= each.flag;
  }
  return flags;
}

Intent IntentOf(int32_t flags) {
  if ((flags & kCreate) != 0)
    return (flags & kExclusive) != 0 ? Intent::kCreateNew : Intent::kCreate;
  return (flags & (kWriteOnly | kReadWrite | kTruncate)) != 0 ? Intent::kChange : Intent::kLook;
}

// Makes a change to an open file for which Linux doesn't ask for write access. Linux would
// therefore allow it even in a partition that is mounted read-only; this function doesn't.
template <typename Call>
int32_t ChangeOpenFile(int32_t descriptor, Call call) {
  return InTree([&](const FileTree& tree) REQUIRES_SHARED(tree.lock) {
    return tree.IsReadOnly(descriptor) ? -kReadOnly : ResultOf(call());
  });
}

// Returns a path to an open file. Most calls refuse a descriptor that was opened with O_PATH, but
// they accept this path.
std::string PathOf(int file) { return "/proc/self/fd/" + std::to_string(file); }

}  // namespace

int32_t Open(const char* path, int32_t flags, mode_t mode) {
  const int32_t linux_flags = LinuxOpenFlags(flags);
  if (linux_flags < 0) return linux_flags;
  return InTree([=](const FileTree& tree) REQUIRES_SHARED(tree.lock) {
    return OpenAt(tree, path, IntentOf(flags), linux_flags, mode);
  });
}

int32_t Stat(const char* path, struct stat* status) {
  return WithFile(path, Intent::kLook, O_PATH, [=](int file) { return fstat(file, status); });
}

int32_t LinkStat(const char* path, struct stat* status) {
  return WithFile(path, Intent::kLook, O_PATH | O_NOFOLLOW,
                  [=](int file) { return fstat(file, status); });
}

int32_t Truncate(const char* path, int64_t length) {
  return WithFile(path, Intent::kChange, O_WRONLY,
                  [=](int file) { return ftruncate(file, length); });
}

int32_t ChangeMode(const char* path, mode_t mode) {
  return WithFile(path, Intent::kChange, O_PATH,
                  [=](int file) { return chmod(PathOf(file).c_str(), mode); });
}

int32_t ChangeMode(int32_t descriptor, mode_t mode) {
  return ChangeOpenFile(descriptor, [=] { return fchmod(descriptor, mode); });
}

int32_t ChangeTimes(const char* path, const timeval* times) {
  return WithFile(path, Intent::kChange, O_PATH,
                  [=](int file) { return utimes(PathOf(file).c_str(), times); });
}

int32_t ChangeTimes(int32_t descriptor, const timeval* times) {
  return ChangeOpenFile(descriptor, [=] { return futimes(descriptor, times); });
}

int32_t ControlFile(int32_t descriptor, int32_t command, int32_t argument) {
  switch (command) {
    case kDuplicate:
    case kGetDescriptorFlags:
    case kSetDescriptorFlags:
      return ResultOf(fcntl(descriptor, command, argument));
    case kGetOpenFlags: {
      const int32_t linux_flags = ResultOf(fcntl(descriptor, F_GETFL));
      return linux_flags < 0 ? linux_flags : OpenFlagsOf(linux_flags);
    }
    case kSetOpenFlags: {
      const int32_t linux_flags = LinuxOpenFlags(argument);
      return linux_flags < 0 ? linux_flags : ResultOf(fcntl(descriptor, F_SETFL, linux_flags));
    }
    default:
      return -kInvalid;
  }
}

int32_t Unlink(const char* path) {
  return ChangeEntry(path, Intent::kChange,
                     [](int folder, const char* name) { return unlinkat(folder, name, 0); });
}

int32_t MakeDirectory(const char* path, mode_t mode) {
  return ChangeEntry(path, Intent::kCreateNew, [=](int folder, const char* name) {
    return mkdirat(folder, name, mode & 07777);
  });
}

int32_t RemoveDirectory(const char* path) {
  return ChangeEntry(path, Intent::kChange, [](int folder, const char* name) {
    return unlinkat(folder, name, AT_REMOVEDIR);
  });
}

int32_t Remove(const char* path) {
  const int32_t result = Unlink(path);
  return result == -kIsDirectory ? RemoveDirectory(path) : result;
}

uint64_t CopyInKernel(int32_t from, int32_t to, uint64_t size) {
  off64_t read = 0;
  off64_t written = 0;
  constexpr uint64_t kMost = 1 << 30;  // in one call
  while (copy_file_range(from, &read, to, &written, std::min(size - written, kMost), 0) > 0)
    continue;
  return written;
}

int32_t OpenToEmpty(const char* path) {
  return InTree([=](const FileTree& tree) REQUIRES_SHARED(tree.lock) {
    return OpenAt(tree, path, Intent::kChange, kToEmpty);
  });
}

int32_t OpenToEmpty(int32_t parent, const char* name) { return OpenIn(parent, name, kToEmpty); }

int32_t Rename(const char* from, const char* to) {
  return InTree([=](const FileTree& tree) REQUIRES_SHARED(tree.lock) {
    Entry source;
    Entry target;
    if (const int32_t error = source.Open(tree, from, Intent::kChange); error < 0) return error;
    if (const int32_t error = target.Open(tree, to, Intent::kCreate); error < 0) return error;
    if (source.place.folder != target.place.folder) return -kOtherDevice;
    return ResultOf(renameat(source.folder.get(), source.name, target.folder.get(), target.name));
  });
}

int32_t Mount(const char* path, const char* device, int32_t flags) {
  return InTree<base::Lock<base::SharedMutex>>(
      [=](FileTree& tree) REQUIRES(tree.lock) { return tree.Mount(path, device, flags); });
}

int32_t Unmount(const char* path, int32_t flags) {
  if (flags != 0) return -kNotSupported;
  return InTree<base::Lock<base::SharedMutex>>(
      [=](FileTree& tree) REQUIRES(tree.lock) { return tree.Unmount(path); });
}

}  // namespace platform
