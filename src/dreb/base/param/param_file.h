// One data file of a task's parameters. All words have 32 bits and are little-endian; nothing is
// aligned.
//
//   file    a word that nobody reads, then chunks up to the end
//   chunk   key, capacity, length, then `capacity` bytes, of which the first `length` are the value
//
// A value that outgrows its chunk moves to a new chunk at the file's end, and the old chunk gets
// the key 0 and stays. So a file only grows. A call returns kParamIoFailed if it can't read or
// write the file, or if the file is cut short.
#pragma once

#include <cstdint>
#include <span>

#include "dreb/base/file/file_ex.h"

namespace oru {

// A key is never 0.
using OruParamKey = uint32_t;

class ParamFile {
 public:
  struct Chunk {
    uint64_t offset;  // where in the file the chunk begins
    OruParamKey key;
    uint32_t capacity;
    uint32_t length;
  };

  // Returns the kernel layer's code after a failure. `flags` are platform::OpenFlag.
  int32_t Open(const char* path, uint32_t flags);
  // Returns the kernel layer's code after a failure.
  int32_t Sync() { return file_.Sync(); }
  // Returns the kernel layer's code after a failure.
  int32_t Close() { return file_.Close(); }
  bool is_open() const { return file_.IsValid(); }

  // Replaces the file's whole content by that of `source`.
  int32_t CopyFrom(const ParamFile& source);
  // Leaves a file without any value.
  int32_t Clear();

  // Returns kParamNotFound if no chunk has the key. The value of a chunk that is found lies inside
  // the file.
  int32_t Find(OruParamKey key, Chunk* chunk) const;
  // `value` has room for the chunk's length.
  int32_t ReadValue(const Chunk& chunk, void* value) const;
  // Overwrites the chunk's value, but not its length. `value` fits into the chunk.
  int32_t WriteValue(const Chunk& chunk, std::span<const uint8_t> value);
  // Stores a value in the chunk of its key, or in a new one.
  int32_t Set(OruParamKey key, std::span<const uint8_t> value);

 private:
  int32_t WriteHeader(const Chunk& chunk);
  int32_t Read(uint64_t offset, std::span<uint8_t> bytes) const;
  int32_t Write(uint64_t offset, std::span<const uint8_t> bytes);

  OruFileEx file_;
  uint64_t size_ = 0;
  // The part of the file that was read last. Most files fit into it, so all lookups together cost
  // one system call.
  mutable uint8_t window_[4096];
  mutable uint64_t window_offset_ = 0;
  mutable uint64_t window_size_ = 0;
};

}  // namespace oru
