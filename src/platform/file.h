// Files as the process sees them: every path lies below the device's root, and the disk's
// partitions appear where they are mounted.
//
// A descriptor is the host's own, so read, write, pread, lseek, fsync, fstat, ftruncate and close
// are called directly. What takes a path or open flags goes through here. Neither ".." nor a
// symbolic link leads out of the root or out of a mounted partition. All calls are safe from any
// thread.
#pragma once

#include <sys/stat.h>
#include <sys/time.h>

#include <cstdint>
#include <string>

namespace platform {

// Open flags by the coprocessor's numbers. Linux has others: 0x601 appends there.
enum OpenFlag : int32_t {
  kReadOnlyFile = 0x0,
  kWriteOnly = 0x1,
  kReadWrite = 0x2,
  kNonBlocking = 0x4,
  kAppend = 0x8,
  kSync = 0x80,
  kNoFollow = 0x100,
  kCreate = 0x200,
  kTruncate = 0x400,
  kExclusive = 0x800,
  kDirectory = 0x20000,
  kCloseOnExec = 0x100000,
};

// A descriptor, which the host closes when it starts another program. -kInvalid for unknown flags.
int32_t Open(const char* path, int32_t flags, mode_t mode);

int32_t Stat(const char* path, struct stat* status);
// Asks about a symbolic link itself.
int32_t LinkStat(const char* path, struct stat* status);
int32_t Truncate(const char* path, int64_t length);
int32_t Unlink(const char* path);
int32_t Rename(const char* from, const char* to);
int32_t MakeDirectory(const char* path, mode_t mode);
int32_t RemoveDirectory(const char* path);
// A file, a link itself, or an empty folder.
int32_t Remove(const char* path);
int32_t ChangeMode(const char* path, mode_t mode);
int32_t ChangeMode(int32_t descriptor, mode_t mode);
// Of the last access and the last change; null for now.
int32_t ChangeTimes(const char* path, const timeval* times);
int32_t ChangeTimes(int32_t descriptor, const timeval* times);

enum FileCommand : int32_t {
  kDuplicate,
  kGetDescriptorFlags,
  kSetDescriptorFlags,
  kGetOpenFlags,
  kSetOpenFlags
};
// -kInvalid for another command.
int32_t ControlFile(int32_t descriptor, int32_t command, int32_t argument);

// Copies from the start of one open file to the start of another without the bytes passing through
// the process. Returns how far it came, which is less than `size` wherever the host can't do that:
// the caller copies the rest, and meets the error if there is one.
uint64_t CopyInKernel(int32_t from, int32_t to, uint64_t size);

// A folder for a walk that removes what it finds, through descriptors (readdir, unlinkat): nobody
// can lead it elsewhere by a link or a new name. -kReadOnly where nothing may be changed. A link is
// not followed.
int32_t OpenToEmpty(const char* path);
int32_t OpenToEmpty(int32_t parent, const char* name);

// Mounts: the folder `device` becomes visible at `path`; until then, and again after Unmount, the
// files below `path` do not exist. The process starts with the disk mounted, as the hardware hands
// it over: "/dev/da0x13.crypt" read-only at "/user" and "/dev/da0x14.crypt" at "/ryx_user".
constexpr int32_t kMountReadOnly = 1;
int32_t Mount(const char* path, const char* device, int32_t flags);
// -kBusy while a file at or below `path` is open. There are no flags yet.
int32_t Unmount(const char* path, int32_t flags);

}  // namespace platform
