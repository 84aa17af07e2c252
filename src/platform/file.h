// Files as the process sees them: every path begins at the device's root, and the disk's partitions
// appear where they are mounted. Neither ".." nor a symbolic link leads out of the root or out of a
// mounted partition.
//
// Calls with a path or with open flags go through this header. Descriptors are Linux's own, so
// read, write, pread, lseek, fsync, fstat, ftruncate and close are called directly. Any thread may
// call these functions.
#pragma once

#include <sys/stat.h>
#include <sys/time.h>

#include <cstdint>
#include <string>

namespace platform {

// The coprocessor's open flags. Linux has other numbers for most of them.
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

// Opens a file and returns its descriptor. Programs that this process starts don't inherit it.
// Returns -kInvalid for unknown flags.
int32_t Open(const char* path, int32_t flags, mode_t mode);

int32_t Stat(const char* path, struct stat* status);
// Returns the status of a symbolic link itself, where Stat follows the link.
int32_t LinkStat(const char* path, struct stat* status);

int32_t Truncate(const char* path, int64_t length);
int32_t Unlink(const char* path);
int32_t Rename(const char* from, const char* to);
int32_t MakeDirectory(const char* path, mode_t mode);
int32_t RemoveDirectory(const char* path);
// Removes a file, an empty folder, or a symbolic link (but not the file that it leads to).
int32_t Remove(const char* path);

int32_t ChangeMode(const char* path, mode_t mode);
int32_t ChangeMode(int32_t descriptor, mode_t mode);
// Sets two times of the file at `path`: that of its last access and that of its last change. Null
// means now.
int32_t ChangeTimes(const char* path, const timeval* times);
// Sets two times of an open file: that of its last access and that of its last change. Null means
// now.
int32_t ChangeTimes(int32_t descriptor, const timeval* times);

// Commands of ControlFile. They are some of those that POSIX has for `fcntl`.
enum FileCommand : int32_t {
  kDuplicate,
  kGetDescriptorFlags,
  kSetDescriptorFlags,
  kGetOpenFlags,
  kSetOpenFlags
};
// Carries out one of the commands above on an open file. Returns -kInvalid for any other command.
int32_t ControlFile(int32_t descriptor, int32_t command, int32_t argument);

// Lets the kernel copy `size` bytes from the start of one open file to the start of another, which
// is faster than reading and writing them. Returns how many bytes it has copied. That may be fewer
// than `size`, or even none, because the kernel can't do this for every pair of files. In that
// case, the caller copies the rest by reading and writing. If an error has ended the copy, reading
// or writing the rest returns it.
uint64_t CopyInKernel(int32_t from, int32_t to, uint64_t size);

// Opens a folder whose contents the caller wants to remove, and returns its descriptor. The caller
// uses only the descriptor from then on (readdir, unlinkat), so it can't end up in another folder
// if somebody renames this one or puts a link in its place. Returns -kReadOnly in a partition that
// is mounted read-only. Doesn't follow a link.
int32_t OpenToEmpty(const char* path);
// Opens a folder inside another one that OpenToEmpty has opened, for the same purpose.
int32_t OpenToEmpty(int32_t parent, const char* name);

// A flag of Mount: no file below the path can be changed.
constexpr int32_t kMountReadOnly = 1;
// Makes the contents of the folder `device` visible at `path`. When the process starts, the disk is
// already mounted, as on the console: "/dev/da0x13.crypt" read-only at "/user" and
// "/dev/da0x14.crypt" at "/ryx_user".
int32_t Mount(const char* path, const char* device, int32_t flags);
// Undoes Mount: after that, nothing exists at `path`. Returns -kBusy while a file at or below
// `path` is open, and -kNotSupported if `flags` isn't 0.
int32_t Unmount(const char* path, int32_t flags);

}  // namespace platform
