// One data file of a task's parameters. All words have 32 bits and are little-endian; nothing is
// aligned.
//
//   file    a word that nobody reads, then chunks up to the end
//   chunk   key, capacity, length, then `capacity` bytes, of which the first `length` are the value
//
// If a value no longer fits into its chunk, it moves to a new chunk at the file's end. The old
// chunk stays, with the key 0, so a file never shrinks. A call returns kParamIoFailed if it can't
// read or write the file, or if the file is incomplete.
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

  // Returns 0 or the kernel layer's error code. `flags` are platform::OpenFlag.
  int32_t Open(const char* path, uint32_t flags);
  // Returns 0 or the kernel layer's error code.
  int32_t Sync() { return file_.Sync(); }
  // Returns 0 or the kernel layer's error code.
  int32_t Close() { return file_.Close(); }
  bool is_open() const { return file_.IsValid(); }

  // Replaces the file's whole content with that of `source`.
  int32_t CopyFrom(const ParamFile& source);
  // Removes all values.
  int32_t Clear();

  // Returns kParamNotFound if no chunk has the key. If it succeeds, the chunk's whole value is
  // inside the file.
  int32_t Find(OruParamKey key, Chunk* chunk) const;
  // `value` must have room for the chunk's length.
  int32_t ReadValue(const Chunk& chunk, void* value) const;
  // Overwrites the chunk's value, but not its length. `value` must fit into the chunk.
  int32_t WriteValue(const Chunk& chunk, std::span<const uint8_t> value);
  // Stores a value in the chunk of its key, or in a new one.
  int32_t Set(OruParamKey key, std::span<const uint8_t> value);

 private:
  int32_t WriteHeader(const Chunk& chunk);
  int32_t Read(uint64_t offset, std::span<uint8_t> bytes) const;
  int32_t Write(uint64_t offset, std::span<const uint8_t> bytes);

  OruFileEx file_;
  uint64_t size_ = 0;
  // The part of the file that was read last. Most files fit into it, so all lookups together need
  // only one system call.
  mutable uint8_t window_[4096];
  mutable uint64_t window_offset_ = 0;
  mutable uint64_t window_size_ = 0;
};

}  // namespace oru
