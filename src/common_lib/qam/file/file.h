// A file, wherever it lies. Results are 0 or more, or negative (file_error.h).
//
// An asynchronous operation returns at once; WaitAsync waits for it and tells how it ended. Its
// buffer must stay until then.
#pragma once

#include <cstdint>

#include "common_lib/qam/file/file_error.h"

namespace qam {

struct FileStat {
  uint16_t mode;  // type and permission bits
  uint32_t reserved;
  int64_t size;
  int64_t status_change_time;  // seconds since 1970, like the others
  int64_t access_time;
  int64_t modification_time;
};

class File {
 public:
  struct OpenArg {
    int32_t type;  // what GetFileType answers
    const char* path;
    uint32_t flags;  // platform::OpenFlag
    uint32_t mode;   // of a file that is created
  };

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
  // The number of bytes; 0 at the end of the file.
  virtual int32_t Read(void* buffer, uint32_t size) = 0;
  virtual int32_t ReadAsync(void* buffer, uint32_t size) = 0;
  virtual int32_t Write(const void* data, uint32_t size) = 0;
  virtual int32_t WriteAsync(const void* data, uint32_t size) = 0;
  // The new position. `whence`: 0 from the start, 1 from the current position, 2 from the end.
  virtual int64_t Seek(int64_t offset, int32_t whence) = 0;
  virtual int32_t SeekAsync(int64_t offset, int32_t whence) = 0;
  // Returns when the data is on the disk.
  virtual int32_t Flush() = 0;
  virtual int32_t FlushAsync() = 0;
  // `*result` becomes what the operation would have returned; `result` may be null.
  virtual int32_t WaitAsync(int64_t* result) = 0;
  virtual int32_t PollAsync(int64_t* result) = 0;
  virtual int32_t SetFlag(uint32_t) { return kFileErrorNoFlags; }
  virtual int32_t ClearFlag(uint32_t) { return kFileErrorNoFlags; }
  virtual int32_t Getstat(FileStat* stat) = 0;
  virtual int32_t SetPriority(int32_t priority) = 0;
  virtual ~File() = default;
};

}  // namespace qam
