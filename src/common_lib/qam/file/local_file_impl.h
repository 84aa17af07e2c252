// What a LocalFile does, without its lock: a descriptor, and at most one asynchronous request.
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
  // Waits for the request, which lies in this object.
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
  int64_t GetFileSize() const;  // also while another thread is in an operation
  int32_t Getstat(FileStat* stat) const;

  int32_t ReadAsync(void* buffer, uint32_t size);
  int32_t WriteAsync(const void* data, uint32_t size);
  int32_t FlushAsync();
  int32_t WaitAsync(int64_t* result);
  int32_t Abort();

 private:
  int32_t Submit(int (*operation)(aiocb*), void* buffer, uint32_t size);

  base::Descriptor file_;
  std::atomic<int> shared_descriptor_ = -1;  // that of `file_`, for GetFileSize
  aiocb request_{};
  bool busy_ = false;  // from the start of a request until WaitAsync
};

}  // namespace qam
