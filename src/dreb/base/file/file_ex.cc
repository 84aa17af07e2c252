#include "dreb/base/file/file_ex.h"

#include <algorithm>
#include <cstdio>
#include <utility>

#include "dreb/base/buffer.h"
#include "platform/file.h"
#include "system/kernel/file.h"

namespace oru {
namespace {

constexpr uint64_t kCopyBlockSize = 32768;

// Splits the kernel's return value into a result and a number.
template <typename T>
int32_t Split(int64_t answer, T* number) {
  if (answer < 0) return static_cast<int32_t>(answer);
  if (number != nullptr) *number = answer;
  return 0;
}

}  // namespace

int32_t OruFileEx::Open(const char* path, uint32_t flags) {
  Close();
  sync_failure_ = 0;
  return Split(kroKernelOpen(path, flags | platform::kNonBlocking, kMode), &descriptor_);
}

int32_t OruFileEx::Create(const char* path) {
  return Open(path, platform::kWriteOnly | platform::kCreate | platform::kTruncate);
}

int32_t OruFileEx::Close() {
  return IsValid() ? kroKernelClose(std::exchange(descriptor_, -1)) : 0;
}

int32_t OruFileEx::Read(void* data, uint64_t size, uint64_t* done) {
  return Split(kroKernelRead(descriptor_, data, size), done);
}

int32_t OruFileEx::Write(const void* data, uint64_t size, uint64_t* done) {
  return Split(kroKernelWrite(descriptor_, data, size), done);
}

int32_t OruFileEx::ReadAt(void* data, uint64_t size, int64_t offset, uint64_t* done) const {
  return Split(kroKernelPread(descriptor_, data, size, offset), done);
}

int32_t OruFileEx::WriteAllAt(const void* data, uint64_t size, int64_t offset) {
  for (uint64_t done = 0; done < size;) {
    const int64_t count = kroKernelPwrite(descriptor_, static_cast<const char*>(data) + done,
                                          size - done, offset + done);
    if (count <= 0) return count < 0 ? static_cast<int32_t>(count) : kWriteFailed;
    done += count;
  }
  return 0;
}

int32_t OruFileEx::CopyFrom(const OruFileEx& source, uint64_t size) {
  OruBuffer block;
  if (const int32_t error = block.resize(std::min(size, kCopyBlockSize)); error < 0) return error;
  uint64_t done =
      size > block.size() ? platform::CopyInKernel(source.descriptor_, descriptor_, size) : 0;
  for (uint64_t count = 0; done < size; done += count) {
    int32_t result =
        source.ReadAt(block.data(), std::min<uint64_t>(size - done, block.size()), done, &count);
    if (result == 0) result = count > 0 ? WriteAllAt(block.data(), count, done) : kSourceEndedEarly;
    if (result < 0) return result;
  }
  return kroKernelFtruncate(descriptor_, size);
}

int32_t OruFileEx::Seek(int64_t offset, int32_t whence, int64_t* position) {
  return Split(kroKernelLseek(descriptor_, offset, whence), position);
}

int32_t OruFileEx::SeekSet(int64_t offset) { return Seek(offset, SEEK_SET, nullptr); }

int32_t OruFileEx::SeekCur(int64_t offset) { return Seek(offset, SEEK_CUR, nullptr); }

int32_t OruFileEx::SeekEnd(int64_t offset) { return Seek(offset, SEEK_END, nullptr); }

int32_t OruFileEx::GetPosition(int64_t& position) const {
  return Split(kroKernelLseek(descriptor_, 0, SEEK_CUR), &position);
}

int32_t OruFileEx::GetLength(uint64_t& length) const {
  struct stat status;
  const int32_t result = kroKernelFstat(descriptor_, &status);
  if (result == 0) length = status.st_size;
  return result;
}

int32_t OruFileEx::Sync() {
  if (sync_failure_ == 0) sync_failure_ = std::min(kroKernelFsync(descriptor_), 0);
  return sync_failure_;
}

}  // namespace oru
