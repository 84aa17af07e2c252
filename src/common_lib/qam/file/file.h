// The interface of the framework's files. LocalFile is the only implementation here. The functions
// return 0 or more if they succeed, otherwise a negative code (file_error.h).
//
// The functions whose names end in Async only begin their work and return at once. WaitAsync waits
// until the work is done, and reports its result. Until then, the caller must leave the buffer
// alone.
#pragma once

#include <cstdint>

#include "common_lib/qam/file/file_error.h"

namespace qam {

struct FileStat {
  uint16_t mode;  // type and permission bits
  uint32_t reserved;
  int64_t size;
  int64_t status_change_time;  // seconds since 1970
  int64_t access_time;         // seconds since 1970
  int64_t modification_time;   // seconds since 1970
};

class File {
 public:
  struct OpenArg {
    int32_t type;  // must be what GetFileType returns
    const char* path;
    uint32_t flags;  // platform::OpenFlag
    uint32_t mode;   // the permission bits of the file, if it is created
  };

  // Returns a number for the class of the file. It is 1 for a LocalFile.
  virtual int32_t GetFileType() const = 0;
  virtual uint32_t GetCapability() const = 0;
  virtual int64_t GetFileSize() const = 0;
  virtual int32_t Open(const OpenArg* arg) = 0;
  virtual int32_t OpenAsync(const OpenArg* arg) = 0;
  virtual int32_t Close() = 0;
  virtual int32_t CloseAsync() = 0;
  virtual bool IsOpened() const = 0;
  virtual bool IsEof() = 0;
  virtual int32_t Abort() = 0;
  // Returns how many bytes it has read. 0 means that the end of the file is reached.
  virtual int32_t Read(void* buffer, uint32_t size) = 0;
  virtual int32_t ReadAsync(void* buffer, uint32_t size) = 0;
  virtual int32_t Write(const void* data, uint32_t size) = 0;
  virtual int32_t WriteAsync(const void* data, uint32_t size) = 0;
  // Changes the position in the file and returns the new one. `offset` counts from the start of the
  // file if `whence` is 0, from the current position if it is 1, and from the end of the file if it
  // is 2.
  virtual int64_t Seek(int64_t offset, int32_t whence) = 0;
  virtual int32_t SeekAsync(int64_t offset, int32_t whence) = 0;
  // Waits until all data that has been written is on the disk.
  virtual int32_t Flush() = 0;
  virtual int32_t FlushAsync() = 0;
  // Waits until the asynchronous operation is done. `*result` becomes what the function without
  // Async would have returned. `result` may be null.
  virtual int32_t WaitAsync(int64_t* result) = 0;
  virtual int32_t PollAsync(int64_t* result) = 0;
  virtual int32_t SetFlag(uint32_t) { return kFileErrorNoFlags; }
  virtual int32_t ClearFlag(uint32_t) { return kFileErrorNoFlags; }
  virtual int32_t Getstat(FileStat* stat) = 0;
  virtual int32_t SetPriority(int32_t priority) = 0;
  virtual ~File() = default;
};

}  // namespace qam
