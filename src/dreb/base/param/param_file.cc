#include "dreb/base/param/param_file.h"

#include <algorithm>

#include "base/byte_reader.h"
#include "base/byte_writer.h"

namespace oru {
namespace {

constexpr uint64_t kFirstChunk = 4;
constexpr uint64_t kHeaderSize = 12;
constexpr OruParamKey kDeadKey = 0;

}  // namespace

int32_t ParamFile::Open(const char* path, uint32_t flags) {
  window_size_ = 0;
  int32_t result = file_.Open(path, flags);
  if (result == 0) result = file_.GetLength(size_);
  if (result < 0) file_.Close();
  return result;
}

int32_t ParamFile::CopyFrom(const ParamFile& source) {
  window_size_ = 0;
  size_ = source.size_;
  const int32_t result = file_.CopyFrom(source.file_, size_);
  return result == 0 || result == kNoMemory ? result : kParamIoFailed;
}

int32_t ParamFile::Clear() {
  constexpr uint8_t kFirstWord[kFirstChunk] = {};
  const int32_t result = CopyFrom(ParamFile());
  return result < 0 ? result : Write(0, kFirstWord);
}

int32_t ParamFile::Find(OruParamKey key, Chunk* chunk) const {
  if (!is_open()) return kParamIoFailed;
  for (chunk->offset = kFirstChunk; chunk->offset < size_;
       chunk->offset += kHeaderSize + chunk->capacity) {
    uint8_t bytes[kHeaderSize];
    if (const int32_t error = Read(chunk->offset, bytes); error < 0) return error;
    base::ByteReader header(bytes);
    chunk->key = header.Little<uint32_t>();
    chunk->capacity = header.Little<uint32_t>();
    chunk->length = header.Little<uint32_t>();
    if (chunk->key != key) continue;
    const uint64_t room = std::min<uint64_t>(chunk->capacity, size_ - chunk->offset - kHeaderSize);
    return chunk->length <= room ? 0 : kParamIoFailed;
  }
  return kParamNotFound;
}

int32_t ParamFile::ReadValue(const Chunk& chunk, void* value) const {
  return Read(chunk.offset + kHeaderSize, {static_cast<uint8_t*>(value), chunk.length});
}

int32_t ParamFile::WriteValue(const Chunk& chunk, std::span<const uint8_t> value) {
  return Write(chunk.offset + kHeaderSize, value);
}

int32_t ParamFile::Set(OruParamKey key, std::span<const uint8_t> value) {
  if (key == kDeadKey || value.size() > UINT32_MAX) return kBadArgument;
  const uint32_t size = value.size();
  Chunk chunk;
  int32_t result = Find(key, &chunk);
  while (result == 0 && chunk.capacity < size) {  // a damaged file may have the key twice
    chunk.key = kDeadKey;
    result = WriteHeader(chunk);
    if (result == 0) result = Find(key, &chunk);
  }
  if (result == kParamNotFound) {
    // The last chunk is incomplete: it reaches beyond the file's end. If a new chunk were written
    // there, the gap before it would become part of the last chunk's value.
    if (chunk.offset > std::max(size_, kFirstChunk)) return kParamIoFailed;
    chunk = {chunk.offset, key, size, size};
    result = WriteHeader(chunk);
  } else if (result == 0 && chunk.length != size) {
    chunk.length = size;
    result = WriteHeader(chunk);
  }
  return result < 0 ? result : WriteValue(chunk, value);
}

int32_t ParamFile::WriteHeader(const Chunk& chunk) {
  uint8_t bytes[kHeaderSize];
  base::ByteWriter header{std::span<uint8_t>(bytes)};
  for (const uint32_t word : {chunk.key, chunk.capacity, chunk.length}) {
    header.Little<uint32_t>(word);
  }
  return Write(chunk.offset, bytes);
}

int32_t ParamFile::Read(uint64_t offset, std::span<uint8_t> bytes) const {
  if (bytes.size() > sizeof window_) {
    uint64_t count = 0;
    file_.ReadAt(bytes.data(), bytes.size(), offset, &count);
    return count == bytes.size() ? 0 : kParamIoFailed;
  }
  if (offset < window_offset_ || offset + bytes.size() > window_offset_ + window_size_) {
    window_offset_ = offset;
    window_size_ = 0;
    file_.ReadAt(window_, sizeof window_, offset, &window_size_);
    if (window_size_ < bytes.size()) return kParamIoFailed;
  }
  std::copy_n(window_ + (offset - window_offset_), bytes.size(), bytes.begin());
  return 0;
}

int32_t ParamFile::Write(uint64_t offset, std::span<const uint8_t> bytes) {
  window_size_ = 0;
  if (file_.WriteAllAt(bytes.data(), bytes.size(), offset) < 0) return kParamIoFailed;
  size_ = std::max(size_, offset + bytes.size());
  return 0;
}

}  // namespace oru
