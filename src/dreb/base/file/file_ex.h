// A file of the device, which is closed with the object. Results are 0 or the kernel layer's code.
// Without an open file, calls return 0x80020009. An object belongs to one thread at a time.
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

  // Closes the file that was open, then opens this one. `flags` are platform::OpenFlag. If a pipe
  // lies in the file's place, the call doesn't wait for somebody to open its other end.
  int32_t Open(const char* path, uint32_t flags);
  // Closes the file that was open, then opens this one for writing. A missing file is made, and one
  // that exists is emptied. The call doesn't wait for the other end of a pipe.
  int32_t Create(const char* path);
  // Returns 0 if no file is open.
  int32_t Close();
  bool IsValid() const { return descriptor_ >= 0; }

  // Makes one call of the kernel, which may read less than `size`. `done` may be null.
  int32_t Read(void* data, uint64_t size, uint64_t* done);
  // Makes one call of the kernel, which may write less than `size`. `done` may be null.
  int32_t Write(const void* data, uint64_t size, uint64_t* done);
  // Reads at `offset` with one call of the kernel, and leaves the file's position alone.
  int32_t ReadAt(void* data, uint64_t size, int64_t offset, uint64_t* done) const;
  // Writes all of `data` at `offset`, and leaves the file's position alone.
  int32_t WriteAllAt(const void* data, uint64_t size, int64_t offset);
  // Makes the first `size` bytes of `source` this file's whole content. Returns kSourceEndedEarly
  // if `source` is shorter.
  int32_t CopyFrom(const OruFileEx& source, uint64_t size);

  int32_t Seek(int64_t offset, int32_t whence, int64_t* position);
  int32_t SeekSet(int64_t offset);
  int32_t SeekCur(int64_t offset);
  int32_t SeekEnd(int64_t offset);
  int32_t GetPosition(int64_t& position) const;
  int32_t GetLength(uint64_t& length) const;
  // Forces all that was written to the disk. After a failure every later call fails too, until the
  // file is opened again. The reason is that the kernel reports lost data only once, so a later
  // success would not mean that they are safe. A caller that wants to go on opens the file anew and
  // writes again what came since the last good Sync.
  int32_t Sync();

  // Would set blocks aside for the file. The file system here can't do that.
  int32_t UfsTruncate(uint64_t /*size*/) { return kNotSupported; }
  // Would give back the blocks that UfsTruncate has set aside.
  int32_t UfsCancelTruncate() { return kNotSupported; }

 private:
  int32_t descriptor_ = -1;  // -1 while no file is open
  int32_t sync_failure_ = 0;
};

}  // namespace oru
