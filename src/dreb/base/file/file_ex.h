// A file of the device, closed with the object. Results are 0 or the kernel layer's code, which is
// 0x80020009 while no file is open. One thread at a time.
#pragma once

#include <cstdint>

#include "dreb/base/dreb_error.h"

namespace oru {

class OruFileEx {
 public:
  static constexpr uint16_t kMode = 0770;  // of all files that the engine makes

  OruFileEx() = default;
  ~OruFileEx() { Close(); }
  OruFileEx(const OruFileEx&) = delete;
  OruFileEx& operator=(const OruFileEx&) = delete;

  // Closes the file before, then opens this one. `flags` are platform::OpenFlag. The call doesn't
  // wait for the other end if a pipe lies in the file's place.
  int32_t Open(const char* path, uint32_t flags);
  // Closes the file before, then makes an empty one to write, in place of one that is there. The
  // call doesn't wait for the other end of a pipe either.
  int32_t Create(const char* path);
  // 0 without a file.
  int32_t Close();
  bool IsValid() const { return descriptor_ >= 0; }

  // One call of the kernel, so `*done` may be less than `size`. `done` may be null.
  int32_t Read(void* data, uint64_t size, uint64_t* done);
  int32_t Write(const void* data, uint64_t size, uint64_t* done);
  // These two leave the position alone. The second goes on until all is written.
  int32_t ReadAt(void* data, uint64_t size, int64_t offset, uint64_t* done) const;
  int32_t WriteAllAt(const void* data, uint64_t size, int64_t offset);
  // Makes this file's content the first `size` bytes of `source`. kSourceEndedEarly, kNoMemory.
  int32_t CopyFrom(const OruFileEx& source, uint64_t size);

  int32_t Seek(int64_t offset, int32_t whence, int64_t* position);
  int32_t SeekSet(int64_t offset);
  int32_t SeekCur(int64_t offset);
  int32_t SeekEnd(int64_t offset);
  int32_t GetPosition(int64_t& position) const;
  int32_t GetLength(uint64_t& length) const;
  // Forces all that was written to the disk. Once that has failed, it fails until the file is
  // opened again: the kernel tells of lost data only once, and a later success says nothing of
  // them. So whoever goes on opens the file anew, and writes again what came since the last good
  // Sync.
  int32_t Sync();

  // This file system can't set blocks aside.
  int32_t UfsTruncate(uint64_t /*size*/) { return kNotSupported; }
  int32_t UfsCancelTruncate() { return kNotSupported; }

 private:
  int32_t descriptor_ = -1;  // which the kernel refuses with the code above
  int32_t sync_failure_ = 0;
};

}  // namespace oru
