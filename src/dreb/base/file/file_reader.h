// Reads a file of the device. Error codes are those of the kernel layer.
#pragma once

#include <cstdint>

#include "dreb/base/file/file_ex.h"
#include "dreb/base/heap.h"
#include "dreb/base/reader.h"

namespace oru {

class OruFileReader : public OruAbstractReader {
 public:
  explicit OruFileReader(const OruCancel* cancel) : OruAbstractReader(cancel) {}
  // Opens the file. If that fails, so does every read.
  OruFileReader(const char* path, const OruCancel* cancel);

  using OruReader::open;
  using OruReader::read;
  using OruReader::readOffset;

  int32_t open(const char* path, int64_t offset) override;
  int32_t close() override;
  int32_t seek(int64_t offset, int32_t whence, int64_t* position) override {
    return file_.Seek(offset, whence, position);
  }
  int32_t read(void* buffer, uint64_t size, uint64_t* count) override;
  // Tries again for six seconds if the file is unavailable, for example on a disc that is still
  // spinning up.
  int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) override;
  bool isEof() const override;
  int32_t getLength(uint64_t& length) const override { return file_.GetLength(length); }
  int32_t SetFullSpeed() override { return kNotSupported; }
  int32_t SetDefaultSpeed() override { return kNotSupported; }

  // Opens the same path again, at its start.
  virtual int32_t reopen();

 private:
  int32_t ensureOpen() { return file_.IsValid() ? 0 : reopen(); }

  OruFileEx file_;
  orustring path_;  // from a successful `open` to `close`
};

}  // namespace oru
