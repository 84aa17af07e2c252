#include "dreb/base/file/file_reader.h"

#include "dreb/base/ut.h"
#include "platform/errors.h"
#include "platform/file.h"
#include "system/kernel/error.h"

namespace oru {
namespace {

constexpr int32_t kUnavailable = kroKernelError(platform::kWouldBlock);
constexpr int kAttempts = 60;
constexpr uint32_t kPauseMs = 100;

}  // namespace

OruFileReader::OruFileReader(const char* path, const OruCancel* cancel)
    : OruAbstractReader(cancel) {
  OruFileReader::open(path, 0);
}

int32_t OruFileReader::open(const char* path, int64_t offset) {
  OruFileReader::close();
  if (path == nullptr) return kBadArgument;
  if (const int32_t error = file_.Open(path, platform::kReadOnlyFile); error < 0) return error;
  path_ = path;
  return offset > 0 ? file_.SeekSet(offset) : 0;
}

int32_t OruFileReader::close() {
  file_.Close();
  path_.clear();
  return 0;
}

int32_t OruFileReader::reopen() { return file_.Open(path_.c_str(), platform::kReadOnlyFile); }

int32_t OruFileReader::read(void* buffer, uint64_t size, uint64_t* count) {
  if (const int32_t error = ensureOpen(); error < 0) return error;
  return file_.Read(buffer, size, count);
}

int32_t OruFileReader::readOffset(void* buffer, uint64_t size, int64_t offset, uint64_t* count) {
  if (const int32_t error = ensureOpen(); error < 0) return error;
  for (int attempt = 0; attempt < kAttempts; ++attempt) {
    int32_t result = file_.SeekSet(offset);
    if (result == 0) result = file_.Read(buffer, size, count);
    if (result != kUnavailable) return result;
    if (IsCanceled(cancel_)) return kCanceled;
    OruUT::sleep(kPauseMs);
    if (const int32_t error = reopen(); error < 0) return error;
  }
  return kUnavailable;
}

// If no file is open, this returns true too, because there is nothing to read.
bool OruFileReader::isEof() const {
  int64_t position = 0;
  uint64_t length = 0;
  if (file_.GetPosition(position) < 0 || file_.GetLength(length) < 0) return true;
  return static_cast<uint64_t>(position) == length;
}

}  // namespace oru
