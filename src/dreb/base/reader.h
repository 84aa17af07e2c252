// A source of bytes, read in order or at offsets: a file, the body of a response, the pieces of a
// package. Results are 0 or negative. Pointers to a count or a position may be null.
//
// A reader belongs to one thread at a time. Another thread can end a read through the reader's
// cancel token (cancel.h).
#pragma once

#include <cstdint>

#include "dreb/base/buffer.h"
#include "dreb/base/cancel.h"
#include "dreb/base/dreb_error.h"
#include "dreb/base/source_identity.h"

namespace oru {

// A derived class needs using-declarations for `open`, `read` and `readOffset`. Otherwise its
// overrides would hide the overloads that it doesn't override.
class OruReader {
 public:
  virtual ~OruReader() = default;

  virtual int32_t open(const char* path) { return open(path, 0); }
  // Closes the source that was open, then opens this one at `offset`.
  virtual int32_t open(const char* path, int64_t offset) = 0;
  // Opens the source only if it is the one that `identity` describes. For any other, it returns the
  // code of OruSourceIdentity::Recognize. Anything new that it learns about the source is added to
  // `identity`.
  virtual int32_t open(const char* path, int64_t offset, OruSourceIdentity& identity) {
    uint64_t length = 0;
    if (const int32_t error = open(path, offset); error < 0) return error;
    if (getLength(length) < 0) return 0;
    return identity.Recognize({.length = static_cast<int64_t>(length)});
  }
  // Does the same, but tries again for half a minute, and at least once, if the source can't be
  // reached at the moment. Cancelling ends that immediately, with kCanceled.
  virtual int32_t openPatiently(const char* path, int64_t offset, OruSourceIdentity& identity) {
    return open(path, offset, identity);
  }
  virtual int32_t close() = 0;
  // `whence` has the same meaning as for lseek.
  virtual int32_t seek(int64_t offset, int32_t whence, int64_t* position) = 0;
  // Reads up to `size` bytes, and none at the source's end.
  virtual int32_t read(void* buffer, uint64_t size, uint64_t* count) = 0;
  virtual int32_t read(OruBuffer& buffer, uint64_t* count) {
    return read(buffer.data(), buffer.size(), count);
  }
  // Reads at `offset`. The next `read` continues after these bytes.
  virtual int32_t readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) = 0;
  virtual int32_t readOffset(OruBuffer& buffer, int64_t offset, uint64_t* count) {
    return readOffset(buffer.data(), buffer.size(), offset, count);
  }
  virtual bool isEof() const = 0;
  virtual void abort() = 0;
  // Stores the length of the whole source in `length`, whatever offset it was opened at.
  virtual int32_t getLength(uint64_t& length) const = 0;
  virtual int32_t SetFullSpeed() = 0;
  virtual int32_t SetDefaultSpeed() = 0;
};

class OruAbstractReader : public OruReader {
 public:
  // `cancel` may be null. Otherwise it has to outlive the reader.
  explicit OruAbstractReader(const OruCancel* cancel) : cancel_(cancel) {}

  void abort() override {}
  int32_t checkUserCancelled() const { return IsCanceled(cancel_) ? kCanceled : 0; }

 protected:
  const OruCancel* const cancel_;
};

}  // namespace oru
