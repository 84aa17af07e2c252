// A source of bytes, read in order or at offsets: a file, the body of a response, the pieces of a
// package. Results are 0 or negative; counts and positions are stored where a pointer is given.
//
// A reader belongs to one thread at a time. Another thread ends a read through the token.
#pragma once

#include <cstdint>

#include "dreb/base/buffer.h"
#include "dreb/base/cancel.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/source_identity.h"

namespace oru {

// An implementation names `open`, `read` and `readOffset` with `using`, to keep the short forms.
class OruReader {
 public:
  virtual ~OruReader() = default;

  virtual int32_t open(const char* path) { return open(path, 0); }
  // Closes first.
  virtual int32_t open(const char* path, int64_t offset) = 0;
  // Only the source that `identity` describes, whose codes it gives for any other. What is found
  // out about the source is added to `identity`.
  virtual int32_t open(const char* path, int64_t offset, OruSourceIdentity& identity) {
    uint64_t length = 0;
    if (const int32_t error = open(path, offset); error < 0) return error;
    if (getLength(length) < 0) return 0;
    return identity.Recognize({.length = static_cast<int64_t>(length)});
  }
  virtual int32_t close() = 0;
  // `whence` as for lseek.
  virtual int32_t seek(int64_t offset, int32_t whence, int64_t* position) = 0;
  // Up to `size` bytes; none at the end.
  virtual int32_t read(void* buffer, uint64_t size, uint64_t* count) = 0;
  virtual int32_t read(OruBuffer& buffer, uint64_t* count) {
    return read(buffer.data(), buffer.size(), count);
  }
  // The next `read` goes on behind these bytes.
  virtual int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) = 0;
  virtual int32_t readOffset(OruBuffer& buffer, int64_t offset, uint64_t* count) {
    return readOffset(buffer.data(), buffer.size(), offset, count);
  }
  virtual bool isEof() const = 0;
  virtual void abort() = 0;
  // Of the whole source, wherever it was opened.
  virtual int32_t getLength(uint64_t& length) const = 0;
  virtual int32_t SetFullSpeed() = 0;
  virtual int32_t SetDefaultSpeed() = 0;
};

class OruAbstractReader : public OruReader {
 public:
  // The token may be null, and outlives the reader.
  explicit OruAbstractReader(const OruCancel* cancel) : cancel_(cancel) {}

  void abort() override {}
  int32_t checkUserCancelled() const { return IsCanceled(cancel_) ? kCanceled : 0; }

 protected:
  const OruCancel* const cancel_;
};

}  // namespace oru
