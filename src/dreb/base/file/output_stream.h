// The destination of a transfer's bytes. Results are 0 or negative. An object belongs to one thread
// at a time.
#pragma once

#include <cstdint>
#include <memory>

#include "dreb/base/dreb_error.h"
#include "dreb/base/file/file_ex.h"

namespace oru {

class IOruOutputStream {
 public:
  virtual ~IOruOutputStream() = default;

  virtual bool CanSeek() const = 0;
  virtual int32_t SeekSet(int64_t offset) = 0;
  virtual int32_t SeekCur(int64_t offset) = 0;
  virtual int32_t SeekEnd(int64_t offset) = 0;
  // Writes all of `data`, or fails.
  virtual int32_t Write(const void* data, uint64_t size) = 0;
  virtual int32_t Sync() = 0;
};

// Writes into a file. If none is open, seeks return kSeekFailed, and Write and Sync return
// kWriteFailed.
class OruOutputStream : public IOruOutputStream {
 public:
  // Opens an existing file, and keeps its content. If that fails, the previous file stays open.
  int32_t OpenLocalFile(const char* path);
  int32_t Close() {
    file_.reset();
    return 0;
  }

  bool CanSeek() const override { return file_ != nullptr; }
  int32_t SeekSet(int64_t offset) override { return file_ ? file_->SeekSet(offset) : kSeekFailed; }
  int32_t SeekCur(int64_t offset) override { return file_ ? file_->SeekCur(offset) : kSeekFailed; }
  int32_t SeekEnd(int64_t offset) override { return file_ ? file_->SeekEnd(offset) : kSeekFailed; }
  int32_t Write(const void* data, uint64_t size) override;
  int32_t Sync() override { return file_ ? file_->Sync() : kWriteFailed; }

 private:
  std::unique_ptr<OruFileEx> file_;
};

}  // namespace oru
