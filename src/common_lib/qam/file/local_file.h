// A file on the device's disk, and functions for files that needn't be open. Paths are the device's
// (platform/file.h).
//
// A file may be used from any thread. If one thread reads or writes it, the others wait until that
// is done. Only GetFileSize doesn't wait.
//
// A file can have one asynchronous operation at a time. Until WaitAsync has been called for it,
// Open, Close, Read, Write, Seek, Flush and other asynchronous operations return kFileErrorBusy.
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
  // Makes a file that isn't open yet. Its memory comes from `heap`, or from the process's own heap
  // if `heap` is null. If there is no memory, all its functions return kFileErrorNoImpl.
  explicit LocalFile(memory::HeapAllocator* heap = nullptr);
  // Closes the file. Waits for an asynchronous operation first.
  ~LocalFile() override = default;

  // Makes a file object and opens the file. Returns null if that fails. `*result` becomes 0 or the
  // code of the failure. `result` may be null.
  static common::SharedPtr<File> Open(const char* path, uint32_t flags, uint32_t mode,
                                      int32_t* result);
  // Opens a file as Open does if `*is_url` is false. Otherwise returns null, because this class
  // can't open URLs.
  static common::SharedPtr<File> OpenUrl(const char* path, uint32_t flags, uint32_t mode,
                                         int32_t* result, const bool* is_url);

  // Returns the size of a file, or -1 if there is none.
  static int64_t GetFileSize(const char* path);
  // Stores the mode, size and times of a file or a folder in `*stat`. Follows symbolic links.
  static int32_t Getstat(const char* path, LocalFileStat* stat);
  // Returns whether `path` is a regular file or a folder, or a symbolic link to one.
  static bool Exists(const char* path);
  // Returns whether `path` is a regular file or a symbolic link to one.
  static bool IsFile(const char* path);
  // Returns whether `path` is a folder or a symbolic link to one.
  static bool IsDirectory(const char* path);

  // Removes a file or an empty folder.
  static int32_t RemoveFile(const char* path);
  static int32_t RenameFile(const char* from, const char* to);
  static int32_t Chstat(const char*, LocalFileStat*, uint32_t) { return kFileErrorNotSupported; }
  static int32_t SetThreadDefaultPriority(int32_t) { return kFileErrorNotSupported; }

  int32_t GetFileType() const override { return 1; }
  uint32_t GetCapability() const override { return 0x7FFF; }
  int64_t GetFileSize() const override;
  int32_t Open(const OpenArg* arg) override;
  int32_t Close() override;
  bool IsOpened() const override;
  // Returns whether the position is exactly at the end of the file, and not beyond it. Also returns
  // true if the file isn't open, or if an asynchronous operation has begun and WaitAsync hasn't
  // been called for it yet.
  bool IsEof() override;
  int32_t Read(void* buffer, uint32_t size) override;
  int32_t Write(const void* data, uint32_t size) override;
  int64_t Seek(int64_t offset, int32_t whence) override;
  int32_t Flush() override;
  int32_t Getstat(FileStat* stat) override;

  // Starts reading at the beginning of the file, whatever position Seek has set.
  int32_t ReadAsync(void* buffer, uint32_t size) override;
  // Starts writing at the beginning of the file, whatever position Seek has set.
  int32_t WriteAsync(const void* data, uint32_t size) override;
  int32_t FlushAsync() override;
  int32_t WaitAsync(int64_t* result) override;
  // Cancels the asynchronous operation if it hasn't begun its work yet. WaitAsync must still be
  // called.
  int32_t Abort() override;

  // Not supported: always fails.
  int32_t OpenAsync(const OpenArg* arg) override;
  // Not supported: always fails.
  int32_t CloseAsync() override;
  // Not supported: always fails.
  int32_t SeekAsync(int64_t offset, int32_t whence) override;
  // Not supported: always fails.
  int32_t PollAsync(int64_t* result) override;
  // Not supported: always fails.
  int32_t SetPriority(int32_t priority) override;

 private:
  struct ImplDeleter {
    memory::HeapAllocator* heap;
    void operator()(LocalFileImpl* impl) const;
  };

  // Returns the code of a function that isn't supported.
  int32_t NotSupported() const;

  // Calls a function of `impl_` with these arguments, under the lock, and returns its result.
  // Returns kFileErrorNoImpl if there was no memory for `impl_`.
  template <typename Operation, typename... Args>
  auto Call(Operation operation, Args... args) const;

  mutable thread::RMutex lock_{"KroQamLocalFileCsLock", 0};
  const std::unique_ptr<LocalFileImpl, ImplDeleter> impl_ PT_GUARDED_BY(lock_);
};

}  // namespace qam
