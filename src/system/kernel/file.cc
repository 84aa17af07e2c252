/*
 * Passes file operations on to Linux or to platform/ and brings their results into one form.
 * Functions that take a path go through platform/, which returns minus the error number, so
 * kernel::ResultOf converts it. Most functions that take a descriptor call Linux directly and use
 * HostResult, which reads `errno`; nothing may come between the call and that conversion. No state
 * is kept here.
 */
#include "system/kernel/file.h"

#include <dirent.h>
#include <sys/file.h>
#include <unistd.h>

#include "platform/file.h"
#include "system/kernel/error.h"

using kernel::HostResult;

int32_t kroKernelOpen(const char* path, int32_t flags, uint16_t mode) {
  // A failure of -22 becomes 0x80020016, while a descriptor passes through unchanged.
  return kernel::ResultOf(platform::Open(path, flags, mode));
}

int32_t kroKernelClose(int32_t descriptor) { return HostResult(close(descriptor)); }

// A result smaller than `size` is a success and is returned as it is. An error code keeps its sign
// when widened to 64 bits, so callers can test for a negative result.
int64_t kroKernelRead(int32_t descriptor, void* buffer, size_t size) {
  return HostResult(read(descriptor, buffer, size));
}

int64_t kroKernelWrite(int32_t descriptor, const void* buffer, size_t size) {
  return HostResult(write(descriptor, buffer, size));
}

// `count` is the number of buffers in `vector`, but the result is the total of bytes.
int64_t kroKernelReadv(int32_t descriptor, const iovec* vector, int32_t count) {
  return HostResult(readv(descriptor, vector, count));
}

int64_t kroKernelWritev(int32_t descriptor, const iovec* vector, int32_t count) {
  return HostResult(writev(descriptor, vector, count));
}

// Reads at `offset` and leaves the descriptor's own position alone, unlike kroKernelRead.
int64_t kroKernelPread(int32_t descriptor, void* buffer, size_t size, int64_t offset) {
  return HostResult(pread(descriptor, buffer, size, offset));
}

int64_t kroKernelPwrite(int32_t descriptor, const void* buffer, size_t size, int64_t offset) {
  return HostResult(pwrite(descriptor, buffer, size, offset));
}

int64_t kroKernelPreadv(int32_t descriptor, const iovec* vector, int32_t count, int64_t offset) {
  return HostResult(preadv(descriptor, vector, count, offset));
}

int64_t kroKernelPwritev(int32_t descriptor, const iovec* vector, int32_t count, int64_t offset) {
  return HostResult(pwritev(descriptor, vector, count, offset));
}

// Returns the new position, counted from the start of the file, so a positive result is no error.
int64_t kroKernelLseek(int32_t descriptor, int64_t offset, int32_t whence) {
  return HostResult(lseek(descriptor, offset, whence));
}

int32_t kroKernelFsync(int32_t descriptor) { return HostResult(fsync(descriptor)); }

// Linux's sync() reports no failure, so there is nothing to convert.
void kroKernelSync() { sync(); }

int32_t kroKernelTruncate(const char* path, int64_t length) {
  return kernel::ResultOf(platform::Truncate(path, length));
}

int32_t kroKernelFtruncate(int32_t descriptor, int64_t length) {
  return HostResult(ftruncate(descriptor, length));
}

int32_t kroKernelUnlink(const char* path) { return kernel::ResultOf(platform::Unlink(path)); }

int32_t kroKernelRename(const char* from, const char* to) {
  return kernel::ResultOf(platform::Rename(from, to));
}

int32_t kroKernelMkdir(const char* path, uint16_t mode) {
  return kernel::ResultOf(platform::MakeDirectory(path, mode));
}

int32_t kroKernelRmdir(const char* path) {
  return kernel::ResultOf(platform::RemoveDirectory(path));
}

int32_t kroKernelChmod(const char* path, uint16_t mode) {
  return kernel::ResultOf(platform::ChangeMode(path, mode));
}

// The type of the first argument selects the overload of ChangeMode: a descriptor here, a path in
// kroKernelChmod. ChangeTimes works the same way.
int32_t kroKernelFchmod(int32_t descriptor, uint16_t mode) {
  return kernel::ResultOf(platform::ChangeMode(descriptor, mode));
}

int32_t kroKernelStat(const char* path, struct stat* status) {
  return kernel::ResultOf(platform::Stat(path, status));
}

int32_t kroKernelFstat(int32_t descriptor, struct stat* status) {
  return HostResult(fstat(descriptor, status));
}

int32_t kroKernelUtimes(const char* path, const timeval* times) {
  return kernel::ResultOf(platform::ChangeTimes(path, times));
}

int32_t kroKernelFutimes(int32_t descriptor, const timeval* times) {
  return kernel::ResultOf(platform::ChangeTimes(descriptor, times));
}

// Results of 0 or more come back unchanged, so a command can return a value of its own.
int32_t kroKernelFcntl(int32_t descriptor, int32_t command, int32_t argument) {
  return kernel::ResultOf(platform::ControlFile(descriptor, command, argument));
}

// Waits for a conflicting lock unless `operation` includes LOCK_NB.
int32_t kroKernelFlock(int32_t descriptor, int32_t operation) {
  return HostResult(flock(descriptor, operation));
}

int64_t kroKernelGetdents(int32_t descriptor, char* buffer, size_t size) {
  return HostResult(getdents64(descriptor, buffer, size));
}

int64_t kroKernelGetdirentries(int32_t descriptor, char* buffer, size_t size, int64_t* base) {
  // getdirentries64 stores the position through `base`, so a null pointer must not reach it.
  if (base == nullptr) return kroKernelGetdents(descriptor, buffer, size);
  return HostResult(getdirentries64(descriptor, buffer, size, base));
}
