// Reads and writes files and folders of the device. Each function does what the Linux function of
// the same name does. Paths and open flags are the coprocessor's (platform/file.h), and the
// functions return the results that error.h describes.
#pragma once

#include <sys/stat.h>
#include <sys/time.h>
#include <sys/uio.h>

#include <cstddef>
#include <cstdint>

int32_t kroKernelOpen(const char* path, int32_t flags, uint16_t mode);
int32_t kroKernelClose(int32_t descriptor);
int64_t kroKernelRead(int32_t descriptor, void* buffer, size_t size);
int64_t kroKernelWrite(int32_t descriptor, const void* buffer, size_t size);
int64_t kroKernelReadv(int32_t descriptor, const iovec* vector, int32_t count);
int64_t kroKernelWritev(int32_t descriptor, const iovec* vector, int32_t count);
int64_t kroKernelPread(int32_t descriptor, void* buffer, size_t size, int64_t offset);
int64_t kroKernelPwrite(int32_t descriptor, const void* buffer, size_t size, int64_t offset);
int64_t kroKernelPreadv(int32_t descriptor, const iovec* vector, int32_t count, int64_t offset);
int64_t kroKernelPwritev(int32_t descriptor, const iovec* vector, int32_t count, int64_t offset);
int64_t kroKernelLseek(int32_t descriptor, int64_t offset, int32_t whence);
int32_t kroKernelFsync(int32_t descriptor);
void kroKernelSync();
int32_t kroKernelTruncate(const char* path, int64_t length);
int32_t kroKernelFtruncate(int32_t descriptor, int64_t length);
int32_t kroKernelUnlink(const char* path);
int32_t kroKernelRename(const char* from, const char* to);
int32_t kroKernelMkdir(const char* path, uint16_t mode);
int32_t kroKernelRmdir(const char* path);
int32_t kroKernelChmod(const char* path, uint16_t mode);
int32_t kroKernelFchmod(int32_t descriptor, uint16_t mode);
int32_t kroKernelStat(const char* path, struct stat* status);
int32_t kroKernelFstat(int32_t descriptor, struct stat* status);
int32_t kroKernelUtimes(const char* path, const timeval* times);
int32_t kroKernelFutimes(int32_t descriptor, const timeval* times);
int32_t kroKernelFcntl(int32_t descriptor, int32_t command, int32_t argument);
int32_t kroKernelFlock(int32_t descriptor, int32_t operation);
// Reads the next entries of an open folder into `buffer`, as Linux's `dirent64` records. Returns
// their size in bytes, or 0 at the end of the folder.
int64_t kroKernelGetdents(int32_t descriptor, char* buffer, size_t size);
// Reads entries as kroKernelGetdents does. `*base` becomes the position in the folder at which they
// began. `base` may be null.
int64_t kroKernelGetdirentries(int32_t descriptor, char* buffer, size_t size, int64_t* base);
