// Does the work of a LocalFile, which guards it with a lock.
#pragma once

#include <aio.h>
#include <sys/stat.h>

#include <atomic>
#include <cstdint>

#include "base/descriptor.h"
#include "common_lib/qam/file/file.h"

namespace qam {

FileStat ToFileStat(const struct stat& status);

class LocalFileImpl {
 public:
  LocalFileImpl() = default;
  // Waits for the asynchronous operation, which uses `request_` until it is done.
  ~LocalFileImpl() { WaitAsync(nullptr); }
  LocalFileImpl(const LocalFileImpl&) = delete;
  LocalFileImpl& operator=(const LocalFileImpl&) = delete;

  int32_t Open(const char* path, uint32_t flags, uint32_t mode);
  int32_t Close();
  bool IsOpened() const { return static_cast<bool>(file_); }
  bool IsEof();
  int32_t Read(void* buffer, uint32_t size);
  int32_t Write(const void* data, uint32_t size);
  int64_t Seek(int64_t offset, int32_t whence);
  int32_t Flush();
  // Unlike all other functions, this may be called without LocalFile's lock.
  int64_t GetFileSize() const;
  int32_t Getstat(FileStat* stat) const;

  int32_t ReadAsync(void* buffer, uint32_t size);
  int32_t WriteAsync(const void* data, uint32_t size);
  int32_t FlushAsync();
  int32_t WaitAsync(int64_t* result);
  int32_t Abort();

 private:
  // Begins an asynchronous operation. `operation` is the Linux function for it: aio_read, for
  // example.
  int32_t Submit(int (*operation)(aiocb*), void* buffer, uint32_t size);

  base::Descriptor file_;
  // The number of `file_`, or -1. GetFileSize reads it while another thread opens or closes the
  // file.
  std::atomic<int> shared_descriptor_ = -1;
  aiocb request_{};
  // Whether an asynchronous operation has begun and WaitAsync hasn't been called for it yet.
  bool busy_ = false;
};

}  // namespace qam
