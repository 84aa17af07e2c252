// One data file of a task's parameters. All words have 32 bits and are little-endian; nothing is
// aligned.
//
//   file    a word that nobody reads, then chunks up to the end
//   chunk   key, capacity, length, then `capacity` bytes, of which the first `length` are the value
//
// A value that outgrows its chunk gets a new one at the end, and the old one's key becomes 0. So a
// file only grows. Whatever is cut short or can't be read or written gives kParamIoFailed.
#pragma once

#include <cstdint>
#include <span>

#include "dreb/base/file/file_ex.h"

namespace oru {

// Never 0.
using OruParamKey = uint32_t;

class ParamFile {
 public:
  struct Chunk {
    uint64_t offset;  // of its key
    OruParamKey key;
    uint32_t capacity;
    uint32_t length;
  };

  // These pass the kernel layer's codes on. `flags`: platform::OpenFlag.
  int32_t Open(const char* path, uint32_t flags);
  int32_t Sync() { return file_.Sync(); }
  int32_t Close() { return file_.Close(); }
  bool is_open() const { return file_.IsValid(); }

  // Both leave nothing of what the file held.
  int32_t CopyFrom(const ParamFile& source);
  int32_t Clear();

  // kParamNotFound if there is none. A chunk that is found has its value inside the file.
  int32_t Find(OruParamKey key, Chunk* chunk) const;
  // `value` has room for the chunk's length.
  int32_t ReadValue(const Chunk& chunk, void* value) const;
  // Touches nothing but the value's bytes, which fit.
  int32_t WriteValue(const Chunk& chunk, std::span<const uint8_t> value);
  int32_t Set(OruParamKey key, std::span<const uint8_t> value);

 private:
  int32_t WriteHeader(const Chunk& chunk);
  int32_t Read(uint64_t offset, std::span<uint8_t> bytes) const;
  int32_t Write(uint64_t offset, std::span<const uint8_t> bytes);

  OruFileEx file_;
  uint64_t size_ = 0;
  // What was read last. Most files fit, so that all lookups together cost one system call.
  mutable uint8_t window_[4096];
  mutable uint64_t window_offset_ = 0;
  mutable uint64_t window_size_ = 0;
};

}  // namespace oru
