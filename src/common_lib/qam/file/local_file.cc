#include "common_lib/qam/file/local_file.h"

#include <sys/stat.h>

#include <functional>
#include <new>
#include <type_traits>

#include "base/mutex.h"
#include "platform/file.h"

namespace qam {
namespace {

// Returns null if the heap is full.
LocalFileImpl* CreateImpl(memory::HeapAllocator* heap) {
  if (heap == nullptr) return new LocalFileImpl;
  void* const memory = heap->kro_qam_memalign(alignof(LocalFileImpl), sizeof(LocalFileImpl));
  return memory != nullptr ? new (memory) LocalFileImpl : nullptr;
}

// Returns the type bits of a file's mode (S_IFREG, for example), or 0 if there is no file.
mode_t TypeOf(const char* path) {
  struct stat status;
  return platform::Stat(path, &status) == 0 ? status.st_mode & S_IFMT : 0;
}

}  // namespace

LocalFile::LocalFile(memory::HeapAllocator* heap) : impl_(CreateImpl(heap), {heap}) {}

void LocalFile::ImplDeleter::operator()(LocalFileImpl* impl) const {
  if (heap == nullptr) {
    delete impl;
  } else {
    impl->~LocalFileImpl();
    heap->kro_qam_free(impl);
  }
}

common::SharedPtr<File> LocalFile::Open(const char* path, uint32_t flags, uint32_t mode,
                                        int32_t* result) {
  int32_t ignored;
  int32_t& outcome = result != nullptr ? *result : ignored;
  try {
    auto file = std::make_shared<LocalFile>();
    const OpenArg arg = {file->GetFileType(), path, flags, mode};
    outcome = file->Open(&arg);
    if (outcome == 0) return file;
  } catch (const std::bad_alloc&) {
    outcome = kFileErrorNoImpl;
  }
  return nullptr;
}

common::SharedPtr<File> LocalFile::OpenUrl(const char* path, uint32_t flags, uint32_t mode,
                                           int32_t* result, const bool* is_url) {
  if (is_url == nullptr || *is_url) return nullptr;
  return Open(path, flags, mode, result);
}

int64_t LocalFile::GetFileSize(const char* path) {
  struct stat status;
  return platform::Stat(path, &status) == 0 ? status.st_size : -1;
}

int32_t LocalFile::Getstat(const char* path, LocalFileStat* stat) {
  if (stat == nullptr) return kFileErrorBadArgument;
  struct stat status;
  if (platform::Stat(path, &status) != 0) return -1;
  *stat = ToFileStat(status);
  return 0;
}

bool LocalFile::Exists(const char* path) { return IsFile(path) || IsDirectory(path); }
bool LocalFile::IsFile(const char* path) { return TypeOf(path) == S_IFREG; }
bool LocalFile::IsDirectory(const char* path) { return TypeOf(path) == S_IFDIR; }

int32_t LocalFile::RemoveFile(const char* path) { return PlainResult(platform::Remove(path)); }

int32_t LocalFile::RenameFile(const char* from, const char* to) {
  return PlainResult(platform::Rename(from, to));
}

template <typename Operation, typename... Args>
auto LocalFile::Call(Operation operation, Args... args) const {
  const base::Lock hold(lock_);
  using Result = std::invoke_result_t<Operation, LocalFileImpl&, Args...>;
  return impl_ != nullptr ? std::invoke(operation, *impl_, args...) : Result{kFileErrorNoImpl};
}

// Takes no lock, so it doesn't wait while another thread reads or writes.
int64_t LocalFile::GetFileSize() const NO_THREAD_SAFETY_ANALYSIS {
  return impl_ != nullptr ? impl_->GetFileSize() : kFileErrorNoImpl;
}

int32_t LocalFile::Open(const OpenArg* arg) {
  if (arg == nullptr || arg->type != GetFileType()) return kFileErrorBadArgument;
  return Call(&LocalFileImpl::Open, arg->path, arg->flags, arg->mode);
}

int32_t LocalFile::Close() {
  const base::Lock hold(lock_);
  return IsOpened() ? impl_->Close() : kFileErrorNotOpened;
}

bool LocalFile::IsOpened() const {
  const base::Lock hold(lock_);
  return impl_ != nullptr && impl_->IsOpened();
}

bool LocalFile::IsEof() {
  const base::Lock hold(lock_);
  return impl_ != nullptr && impl_->IsEof();
}

int32_t LocalFile::Read(void* buffer, uint32_t size) {
  return Call(&LocalFileImpl::Read, buffer, size);
}

int32_t LocalFile::Write(const void* data, uint32_t size) {
  return Call(&LocalFileImpl::Write, data, size);
}

int64_t LocalFile::Seek(int64_t offset, int32_t whence) {
  return Call(&LocalFileImpl::Seek, offset, whence);
}

int32_t LocalFile::Flush() { return Call(&LocalFileImpl::Flush); }

int32_t LocalFile::Getstat(FileStat* stat) {
  if (stat == nullptr) return kFileErrorBadArgument;
  return Call(&LocalFileImpl::Getstat, stat);
}

int32_t LocalFile::ReadAsync(void* buffer, uint32_t size) {
  return Call(&LocalFileImpl::ReadAsync, buffer, size);
}

int32_t LocalFile::WriteAsync(const void* data, uint32_t size) {
  return Call(&LocalFileImpl::WriteAsync, data, size);
}

int32_t LocalFile::FlushAsync() { return Call(&LocalFileImpl::FlushAsync); }
int32_t LocalFile::WaitAsync(int64_t* result) { return Call(&LocalFileImpl::WaitAsync, result); }
int32_t LocalFile::Abort() { return Call(&LocalFileImpl::Abort); }

int32_t LocalFile::OpenAsync(const OpenArg* arg) {
  if (arg == nullptr || arg->type != GetFileType()) return kFileErrorBadArgument;
  return IsOpened() ? kFileErrorOpened : NotSupported();
}

int32_t LocalFile::CloseAsync() { return NotSupported(); }
int32_t LocalFile::SeekAsync(int64_t, int32_t) { return NotSupported(); }
int32_t LocalFile::PollAsync(int64_t*) { return NotSupported(); }
int32_t LocalFile::SetPriority(int32_t) { return NotSupported(); }

int32_t LocalFile::NotSupported() const {
  return impl_ != nullptr ? kFileErrorNotSupported : kFileErrorNoImpl;
}

}  // namespace qam
