// A file of the device. It is closed when the object is destroyed. Results are 0 or the kernel
// layer's code, which is 0x80020009 if no file is open. An object belongs to one thread at a time.
#pragma once

#include <cstdint>

#include "dreb/base/dreb_error.h"

namespace oru {

class OruFileEx {
 public:
  static constexpr uint16_t kMode = 0770;  // of all files that the engine creates

  OruFileEx() = default;
  ~OruFileEx() { Close(); }
  OruFileEx(const OruFileEx&) = delete;
  OruFileEx& operator=(const OruFileEx&) = delete;

  // Closes the file that was open, then opens this one. `flags` are platform::OpenFlag. If the file
  // is a pipe, the call doesn't wait until somebody opens its other end.
  int32_t Open(const char* path, uint32_t flags);
  // Closes the file that was open, then opens this one for writing. A missing file is created, and
  // an existing one is emptied. If the file is a pipe, the call doesn't wait until somebody opens
  // its other end.
  int32_t Create(const char* path);
  // Returns 0 if no file is open.
  int32_t Close();
  bool IsValid() const { return descriptor_ >= 0; }

  // Makes one call of the kernel, which may read less than `size`. `done` may be null.
  int32_t Read(void* data, uint64_t size, uint64_t* done);
  // Makes one call of the kernel, which may write less than `size`. `done` may be null.
  int32_t Write(const void* data, uint64_t size, uint64_t* done);
  // Reads at `offset` with one call of the kernel, and doesn't change the file's position.
  int32_t ReadAt(void* data, uint64_t size, int64_t offset, uint64_t* done) const;
  // Writes all of `data` at `offset`, and doesn't change the file's position.
  int32_t WriteAllAt(const void* data, uint64_t size, int64_t offset);
  // Replaces the whole content of this file with the first `size` bytes of `source`. Returns
  // kSourceEndedEarly if `source` is shorter.
  int32_t CopyFrom(const OruFileEx& source, uint64_t size);

  int32_t Seek(int64_t offset, int32_t whence, int64_t* position);
  int32_t SeekSet(int64_t offset);
  int32_t SeekCur(int64_t offset);
  int32_t SeekEnd(int64_t offset);
  int32_t GetPosition(int64_t& position) const;
  int32_t GetLength(uint64_t& length) const;
  // Forces all written data to the disk. After a failure every later call fails too, until the file
  // is opened again: the kernel reports lost data only once, so a later success wouldn't mean that
  // the data is safe. To continue, open the file again, and write again everything that was written
  // since the last successful Sync.
  int32_t Sync();

  // Would reserve blocks for the file. The file system here can't do that.
  int32_t UfsTruncate(uint64_t /*size*/) { return kNotSupported; }
  // Would release the blocks that UfsTruncate has reserved.
  int32_t UfsCancelTruncate() { return kNotSupported; }

 private:
  int32_t descriptor_ = -1;  // -1 while no file is open
  int32_t sync_failure_ = 0;
};

}  // namespace oru
