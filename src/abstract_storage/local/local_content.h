// A file of the device. Its functions return the codes of qam::LocalFile, and report each change to
// the storage manager's listeners. Its media types and metadata come from the metadata
// reader/writer.
#pragma once

#include <cstdint>
#include <string_view>

#include "abstract_storage/content.h"
#include "common_lib/qam/file/local_file.h"

namespace AbstractStorage {

// Reads the size, mode and times of a file or folder.
int32_t GetLocalStat(const String& path, Stat& out);

class LocalContent final : public Content {
 public:
  explicit LocalContent(std::string_view path);

  int32_t writeExternal(Content& target) override;
  int32_t readExternal(Content& source) override;
  int32_t ParseMetadata(const Metadata* request, Metadata* output) override;
  int32_t GetStat(Stat& out) const override { return GetLocalStat(path_, out); }
  int32_t Rename(std::string_view new_path) override;

  int32_t Open(int32_t mode, uint16_t permission) override;
  int32_t Close() override;
  // If this fails, it returns the error code and also stores it in `done`.
  int32_t Read(void* buffer, int32_t size, int32_t& done) override;
  // If this fails, it returns the error code and also stores it in `done`.
  int32_t Write(const void* data, int32_t size, int32_t& done) override;
  // If this fails, it returns the error code and also stores it in `position`.
  int32_t SeekByte(int64_t offset, int32_t whence, int64_t& position) override;
  int32_t Flush() override { return file_.Flush(); }
  int32_t Remove() override;

 private:
  String extension_;
  qam::LocalFile file_;
  int32_t mode_ = 0;  // the mode in which the file was opened
};

}  // namespace AbstractStorage
