// A file of the device (platform/file.h), and what can be asked of and done to its path.
//
// Operations on one file run one after another, whichever threads call them. Only GetFileSize waits
// for none.
#pragma once

#include <memory>

#include "common_lib/qam/file/file.h"
#include "common_lib/qam/file/local_file_impl.h"
#include "common_lib/qam/job/shared_ptr.h"
#include "common_lib/qam/misc/allocator/heap_allocator.h"
#include "common_lib/qam/thread/mutex.h"

namespace qam {

using LocalFileStat = FileStat;

class LocalFile final : public File {
 public:
  // Takes its memory from `heap`, if given. When that is full, each operation gives
  // kFileErrorNoImpl.
  explicit LocalFile(memory::HeapAllocator* heap = nullptr);
  // Waits for an asynchronous operation and closes the file.
  ~LocalFile() override = default;

  // An open file, or none. `*result` becomes 0 or the failure; `result` may be null.
  static common::SharedPtr<File> Open(const char* path, uint32_t flags, uint32_t mode,
                                      int32_t* result);
  // The same for a path that is no URL, as `*is_url` must say; else none.
  static common::SharedPtr<File> OpenUrl(const char* path, uint32_t flags, uint32_t mode,
                                         int32_t* result, const bool* is_url);

  // These follow links.
  static int64_t GetFileSize(const char* path);
  static int32_t Getstat(const char* path, LocalFileStat* stat);
  static bool Exists(const char* path);  // as a regular file or a folder
  static bool IsFile(const char* path);  // a regular one
  static bool IsDirectory(const char* path);

  static int32_t RemoveFile(const char* path);  // or an empty folder
  static int32_t RenameFile(const char* from, const char* to);
  static int32_t Chstat(const char*, LocalFileStat*, uint32_t) { return kFileErrorNotSupported; }
  static int32_t SetThreadDefaultPriority(int32_t) { return kFileErrorNotSupported; }

  int32_t GetFileType() const override { return 1; }
  uint32_t GetCapability() const override { return 0x7FFF; }
  int64_t GetFileSize() const override;
  int32_t Open(const OpenArg* arg) override;
  int32_t Close() override;
  bool IsOpened() const override;
  bool IsEof() override;
  int32_t Read(void* buffer, uint32_t size) override;
  int32_t Write(const void* data, uint32_t size) override;
  int64_t Seek(int64_t offset, int32_t whence) override;
  int32_t Flush() override;
  int32_t Getstat(FileStat* stat) override;

  // One at a time: until WaitAsync has returned, every operation that moves data or the position,
  // opens or closes gives kFileErrorBusy. Data is read and written at the start of the file.
  int32_t ReadAsync(void* buffer, uint32_t size) override;
  int32_t WriteAsync(const void* data, uint32_t size) override;
  int32_t FlushAsync() override;
  int32_t WaitAsync(int64_t* result) override;
  // Cancels what has not begun. WaitAsync is still to be called.
  int32_t Abort() override;

  // Not supported.
  int32_t OpenAsync(const OpenArg* arg) override;
  int32_t CloseAsync() override;
  int32_t SeekAsync(int64_t offset, int32_t whence) override;
  int32_t PollAsync(int64_t* result) override;
  int32_t SetPriority(int32_t priority) override;

 private:
  struct ImplDeleter {
    memory::HeapAllocator* heap;
    void operator()(LocalFileImpl* impl) const;
  };

  int32_t NotSupported() const;

  // Calls an operation of the implementation under the lock.
  template <typename Operation, typename... Args>
  auto Call(Operation operation, Args... args) const;

  mutable thread::RMutex lock_{"KroQamLocalFileCsLock", 0};
  const std::unique_ptr<LocalFileImpl, ImplDeleter> impl_ PT_GUARDED_BY(lock_);
};

}  // namespace qam
