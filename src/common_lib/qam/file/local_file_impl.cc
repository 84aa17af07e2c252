#include "common_lib/qam/file/local_file_impl.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>

#include "platform/file.h"

namespace qam {

FileStat ToFileStat(const struct stat& status) {
  return {.mode = static_cast<uint16_t>(status.st_mode),
          .reserved = 0,
          .size = status.st_size,
          .status_change_time = status.st_ctime,
          .access_time = status.st_atime,
          .modification_time = status.st_mtime};
}

int32_t LocalFileImpl::Open(const char* path, uint32_t flags, uint32_t mode) {
  if (busy_) return kFileErrorBusy;
  if (file_) return kFileErrorOpened;
  file_ = base::Descriptor(platform::Open(path, static_cast<int32_t>(flags), mode));
  shared_descriptor_ = file_.get();
  return file_ ? 0 : -1;
}

int32_t LocalFileImpl::Close() {
  if (busy_) return kFileErrorBusy;
  shared_descriptor_ = -1;
  return close(file_.Release());  // which frees the descriptor even if it fails
}

bool LocalFileImpl::IsEof() {
  const int64_t position = Seek(0, SEEK_CUR);
  const int64_t end = Seek(0, SEEK_END);
  Seek(position, SEEK_SET);
  return position == end;
}

int32_t LocalFileImpl::Read(void* buffer, uint32_t size) {
  if (busy_) return kFileErrorBusy;
  return static_cast<int32_t>(read(file_.get(), buffer, size));
}

int32_t LocalFileImpl::Write(const void* data, uint32_t size) {
  if (busy_) return kFileErrorBusy;
  return static_cast<int32_t>(write(file_.get(), data, size));
}

int64_t LocalFileImpl::Seek(int64_t offset, int32_t whence) {
  if (busy_) return kFileErrorBusy;
  return lseek(file_.get(), offset, whence);
}

int32_t LocalFileImpl::Flush() {
  if (busy_) return kFileErrorBusy;
  return fsync(file_.get());
}

int64_t LocalFileImpl::GetFileSize() const {
  struct stat status;
  return fstat(shared_descriptor_, &status) == 0 ? status.st_size : -1;
}

int32_t LocalFileImpl::Getstat(FileStat* stat) const {
  struct stat status;
  if (fstat(file_.get(), &status) != 0) return -1;
  *stat = ToFileStat(status);
  return 0;
}

int32_t LocalFileImpl::ReadAsync(void* buffer, uint32_t size) {
  return Submit(aio_read, buffer, size);
}

int32_t LocalFileImpl::WriteAsync(const void* data, uint32_t size) {
  return Submit(aio_write, const_cast<void*>(data), size);
}

int32_t LocalFileImpl::FlushAsync() {
  return Submit([](aiocb* request) { return aio_fsync(O_SYNC, request); }, nullptr, 0);
}

int32_t LocalFileImpl::Submit(int (*operation)(aiocb*), void* buffer, uint32_t size) {
  if (busy_) return kFileErrorBusy;
  if (!file_) return -1;  // Linux would report this only later
  request_ = {};
  request_.aio_fildes = file_.get();
  request_.aio_buf = buffer;
  request_.aio_nbytes = size;
  request_.aio_sigevent.sigev_notify = SIGEV_NONE;
  const int32_t result = operation(&request_);
  busy_ = result == 0;
  return result;
}

int32_t LocalFileImpl::WaitAsync(int64_t* result) {
  if (!busy_) return kFileErrorNotBusy;
  const aiocb* const requests[] = {&request_};
  // aio_suspend also returns when a signal arrives, so it has to be called until the request is
  // done.
  while (aio_error(&request_) == EINPROGRESS) aio_suspend(requests, 1, nullptr);
  busy_ = false;
  const int64_t outcome = aio_return(&request_);
  if (result != nullptr) *result = outcome;
  return 0;
}

int32_t LocalFileImpl::Abort() { return aio_cancel(file_.get(), nullptr); }

}  // namespace qam
