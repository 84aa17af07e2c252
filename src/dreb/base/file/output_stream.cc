#include "dreb/base/file/output_stream.h"

#include <utility>

#include "platform/file.h"

namespace oru {

int32_t OruOutputStream::OpenLocalFile(const char* path) {
  if (path == nullptr || *path == '\0') return kBadArgument;
  auto file = std::make_unique<OruFileEx>();
  if (const int32_t error = file->Open(path, platform::kWriteOnly); error < 0) return error;
  file_ = std::move(file);
  return 0;
}

int32_t OruOutputStream::Write(const void* data, uint64_t size) {
  if (file_ == nullptr) return kWriteFailed;
  uint64_t done = 0;
  if (const int32_t error = file_->Write(data, size, &done); error < 0) return error;
  return done == size ? 0 : kWriteFailed;
}

}  // namespace oru
